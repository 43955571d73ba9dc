/*
 * Asks for a confirmation before an agent is allowed to act without asking, with words and tone
 * that follow the level. Full access gets the destructive tone and an icon beside the title,
 * automatic edits the default tone. Nothing is granted here: the caller holds the open state and
 * acts on onConfirm and onCancel.
 */
import { ConfirmDialog } from '@tevu/ui/confirm-dialog.tsx';
import { ShieldExclamationPointIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';

/** What an agent can be allowed for good. */
export type StandingLevel = 'auto-edits' | 'full';

interface StandingApprovalConfirmationProps {
  readonly open: boolean;
  readonly level: StandingLevel;
  readonly agentName?: string | undefined;
  readonly onCancel: () => void;
  readonly onConfirm: () => unknown;
  /** Gets the focus back. */
  readonly restoreFocusTarget?: HTMLElement | undefined;
}

/** Asks before an agent may act without asking. */
export const StandingApprovalConfirmation = (props: StandingApprovalConfirmationProps) => {
  const { t } = useText();
  const isFull = (): boolean => props.level === 'full';
  // Without a name a separate sentence is used, so no gap appears where the name would stand. Only
  // undefined leads there; an empty name still takes the named text.
  const title = (): string => {
    const name = props.agentName;
    if (name === undefined)
      return t(isFull() ? 'agentSettings.fullAccess.titleUnnamed' : 'app.standingApproval.editsTitleUnnamed');
    return t(isFull() ? 'agentSettings.fullAccess.title' : 'app.standingApproval.editsTitle', { name });
  };
  const description = (): string => {
    const name = props.agentName;
    if (name === undefined) {
      return t(isFull() ? 'agentSettings.fullAccess.descriptionUnnamed' : 'app.standingApproval.editsDescriptionUnnamed');
    }
    return t(isFull() ? 'agentSettings.fullAccess.description' : 'app.standingApproval.editsDescription', { name });
  };
  // The focus starts on cancel, so a stray Enter does not give the approval.
  return (
    <ConfirmDialog
      open={props.open}
      tone={isFull() ? 'destructive' : 'default'}
      icon={isFull() ? <ShieldExclamationPointIcon /> : undefined}
      confirmIcon={<ShieldExclamationPointIcon />}
      title={title()}
      description={description()}
      confirmLabel={t(isFull() ? 'agentSettings.fullAccess.confirm' : 'prompt.approval.alwaysEdits')}
      initialFocus="cancel"
      restoreFocusTarget={props.restoreFocusTarget}
      onCancel={props.onCancel}
      onConfirm={props.onConfirm}
    />
  );
};
