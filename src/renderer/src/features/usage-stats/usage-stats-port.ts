/**
 * Tells the main process what is used. It keeps and sends that only while the person has turned usage statistics on, so a page tells
 * it whatever the choice is, and never waits for an answer.
 */
import { usagePort } from '../../ports.ts';

type Report<Value> = (value: Value) => unknown;
interface UsageStatistics {
  readonly reportMarketplace: Report<object>;
  readonly reportFeatureUsed: Report<{ readonly name: string }>;
  readonly reportOnboardingStep: Report<{ readonly step: string }>;
  readonly reportProductEvent: Report<{ readonly name: string; readonly props?: Readonly<Record<string, unknown>> }>;
}

/** A host without usage statistics offers none of these. */
export const usageStatsPort = (): Partial<UsageStatistics> =>
  (usagePort() as { readonly usageStats?: Partial<UsageStatistics> }).usageStats ?? {};

const tell = async (report: (port: Partial<UsageStatistics>) => unknown): Promise<void> => {
  try {
    await report(usageStatsPort());
  } catch {
    // A figure that got lost is nobody's trouble.
  }
};
export const reportMarketplace = (event: object): void => void tell((port) => port.reportMarketplace?.(event));
export const reportFeatureUsed = (name: string): void => void tell((port) => port.reportFeatureUsed?.({ name }));
export const reportOnboardingStep = (step: string): void => void tell((port) => port.reportOnboardingStep?.({ step }));
export const reportProductEvent = (name: string, props?: Readonly<Record<string, unknown>>): void =>
  void tell((port) => port.reportProductEvent?.({ name, ...(props && { props }) }));

/** Holds a fixed id, never a label. */
export const UI_CLICK_ATTRIBUTE = 'data-ui-click';
/** Answers how to end it. */
export const installUiClickReporting = (root: Document | HTMLElement = document): (() => void) => {
  const report = ({ target }: Event): void => {
    const control = target instanceof Element ? target.closest(`[${UI_CLICK_ATTRIBUTE}]`) : null;
    const id = control?.getAttribute(UI_CLICK_ATTRIBUTE);
    if (id) reportProductEvent('ui_click', { id });
  };
  // Before the control's own handler, which may take the control away.
  root.addEventListener('click', report, { capture: true });
  return () => root.removeEventListener('click', report, { capture: true });
};
