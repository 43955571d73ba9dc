import { homedir } from 'node:os';
import { join } from 'node:path';
import type { AppInfo } from '@tevu/contracts/app-records';
import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import type { Page } from '@tevu/shell/page';
import { legacyEnvValue } from '../../backend/core/environment.ts';
import { readSetupState, writeSetupState } from '../../backend/core/setup-state.ts';
import type { Application } from '../application.ts';
import type { BuildInfo } from '../build-info.ts';
import { exportDiagnostics } from '../desktop/diagnostics.ts';
import type { GroupHandlers } from './requests.ts';

/** A server on this computer that takes the pages' analytics, for tests. */
export const readAnalyticsCaptureUrl = (text = ''): string | null => {
  const url = URL.parse(text.trim());
  const isLocal = url?.protocol === 'http:' && ['127.0.0.1', 'localhost'].includes(url.hostname) && url.pathname === '/';
  return isLocal ? url.origin : null;
};

const appInfo = ({ version, variant, commit, isPackaged }: BuildInfo): AppInfo => {
  const analyticsCaptureUrl = readAnalyticsCaptureUrl(legacyEnvValue('TEVU_ANALYTICS_CAPTURE_URL'));
  return {
    name: 'Tevu',
    version,
    platform: process.platform === 'darwin' || process.platform === 'win32' ? process.platform : 'linux',
    variant,
    commit,
    channel: isPackaged ? 'prod' : 'internal',
    ...(analyticsCaptureUrl !== null && { analyticsCaptureUrl }),
  };
};

export const appHandlers = (application: Application): GroupHandlers<IpcEndpoints['app'], Page> => {
  const { build, desktop, folders, services } = application;
  const {
    agentDefaults,
    appearance,
    approvalAutomation,
    busyMessageMode,
    interfaceSize,
    language,
    questionAutoPick,
    readyTools,
  } = services.preferences;
  const setupPath = join(folders.userData, 'setup.json');
  return {
    getAppInfo: () => appInfo(build),
    getSetupState: () => readSetupState(setupPath),
    saveSetup: (setup) => writeSetupState(setupPath, setup),
    getQuestionAutoPick: () => questionAutoPick.get(),
    setQuestionAutoPick: (preference) => questionAutoPick.set(preference),
    getAppAppearancePreference: () => appearance.preference,
    setAppAppearancePreference: (change) => appearance.set(change),
    getAppInterfaceSizePreference: () => interfaceSize.preference,
    setAppInterfaceSizePreference: (preference) => interfaceSize.set(preference),
    stepInterfaceSize: (step) => interfaceSize.step(step),
    getAppLanguagePreference: () => language.preference,
    setAppLanguagePreference: (preference) => language.set(preference),
    getAppBehaviorPreference: () => services.appBehavior.get(),
    setAppBehaviorPreference: (change) => services.appBehavior.set(change),
    quitApp: () => services.quitting.request(),
    getAgentDefaults: () => agentDefaults.get(),
    setAgentDefaults: (change) => agentDefaults.update((current) => ({ ...current, ...change })),
    getBusyMessageMode: () => busyMessageMode.get(),
    setBusyMessageMode: (preference) => busyMessageMode.set(preference),
    getReadyToolSettings: () => readyTools.get(),
    setReadyToolSettings: (change) => readyTools.update((current) => ({ ...current, ...change })),
    getApprovalAutomation: () => approvalAutomation.current(),
    setApprovalMode: (level) => approvalAutomation.set(level),
    exportDiagnostics: async () => {
      const { shell } = await desktop;
      const title = services.preferences.language.translate('dialog.save');
      const choosePlace = (name: string) => shell.dialogs.saveFile(title, join(homedir(), 'Downloads', name));
      return { saved: await exportDiagnostics(application, choosePlace) };
    },
    editText: (command, { window }) => window.edit(command),
    openChatWindow: async (target) => {
      const { chatWindows } = await desktop;
      await chatWindows.open(target);
    },
    openUrl: (address) => services.externalLinks.opener.open(address),
    getExternalLinkPreference: () => services.externalLinks.preference.get(),
    setExternalLinkPreference: (preference) => services.externalLinks.preference.update(() => preference),
    listExternalLinkBrowsers: () => services.externalLinks.opener.listBrowsers(),
  };
};
