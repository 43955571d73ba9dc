/*
 * Keeps the interface size shown in the settings in step with the app port, which both saves a
 * chosen size and announces sizes changed elsewhere.
 */
import { type AppInterfaceSize, DEFAULT_APP_INTERFACE_SIZE } from '@tevu/contracts/preferences';
import { type Accessor, onCleanup, onMount } from 'solid-js';
import { optimisticChoice } from '../../../optimistic-choice.ts';
import { appPort } from '../../../ports.ts';

/** The size of the interface in percent. The zoom keys change it too. */
export const useInterfaceSizeChoice = (): {
  readonly percent: Accessor<AppInterfaceSize>;
  readonly changePercent: (percent: AppInterfaceSize) => Promise<void>;
} => {
  const { value, confirm, change } = optimisticChoice<AppInterfaceSize>(DEFAULT_APP_INTERFACE_SIZE, async (percent) => {
    const saved = await appPort().setAppInterfaceSizePreference({ percent });
    return saved.percent;
  });
  onMount(() => {
    // Subscribed before the first read, so that a change made while the read is under way is not
    // missed. If that read fails, the size on hand stays and nothing is shown.
    onCleanup(appPort().onAppInterfaceSizePreference(({ percent }) => confirm(percent)));
    appPort()
      .getAppInterfaceSizePreference()
      .then(
        ({ percent }) => confirm(percent),
        () => {},
      );
  });
  return { percent: value, changePercent: change };
};
