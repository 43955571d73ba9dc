import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { AppBehaviorChange } from '@tevu/contracts/app-records';
import type { AppBehaviorPreference } from '@tevu/contracts/preferences';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';
import { type Application, type Builders, isServer } from '../application.ts';
import { createBackgroundTray } from '../desktop/background-tray.ts';
import { installLinuxDesktopEntry } from '../desktop/desktop-entry.ts';
import { KeepAwake } from '../desktop/keep-awake.ts';
import { createLoginItem } from '../desktop/login-item.ts';
import { Quitting } from '../desktop/quitting.ts';

const logger = createTevuLogger('desktop');
const report = (sentence: string) => (failure: unknown) => logger.warn(sentence, failure);

interface AppBehavior {
  readonly get: () => Promise<AppBehaviorPreference>;
  readonly set: (change: AppBehaviorChange) => Promise<AppBehaviorPreference>;
}

declare module '../application.ts' {
  interface Services {
    readonly quitting: Quitting;
    readonly appBehavior: AppBehavior;
  }
}

const SUPPLIES = '/sys/class/power_supply';
/** What Linux tells of the batteries and the plugs of this computer; null where it has no battery, or does not say. */
const runsOnBattery = (): boolean | null => {
  const read = (supply: string, name: string): string => {
    try {
      return readFileSync(join(SUPPLIES, supply, name), 'utf8').trim();
    } catch {
      return '';
    }
  };
  try {
    const batteries = readdirSync(SUPPLIES).filter(
      (supply) => read(supply, 'type') === 'Battery' && read(supply, 'scope') !== 'Device',
    );
    return batteries.length === 0 ? null : batteries.some((battery) => read(battery, 'status') === 'Discharging');
  } catch {
    return null;
  }
};

const createAppBehavior = ({ build, desktop, services }: Application): AppBehavior => {
  const loginItem = createLoginItem(build);
  const { appBehavior } = services.preferences;
  const get = async (): Promise<AppBehaviorPreference> => {
    const { shell } = await desktop;
    const { keepRunningInBackground, keepAwake, keepAwakeOnBattery } = appBehavior.get();
    const canStayAwake = !shell.unsupported.has('keep-awake');
    return {
      launchAtLogin: loginItem && (await runCauseEffect(loginItem.read())),
      keepRunningInBackground,
      keepAwake: canStayAwake ? keepAwake : null,
      keepAwakeOnBattery: canStayAwake && runsOnBattery() !== null ? keepAwakeOnBattery : null,
    };
  };
  return {
    get,
    set: async ({ launchAtLogin, ...change }) => {
      if (launchAtLogin !== undefined && loginItem) await runCauseEffect(loginItem.write(launchAtLogin));
      if (Object.keys(change).length > 0) await runCauseEffect(appBehavior.update((current) => ({ ...current, ...change })));
      return get();
    },
  };
};

export const builders = {
  quitting: (application) => new Quitting(application),
  appBehavior: createAppBehavior,
} satisfies Builders;

/** Keeps the application present while no window is in front: in the panel, awake, and found by links. */
export const register = (application: Application): void => {
  const { build, desktop, services, teardown, whenStarted } = application;
  const { appBehavior, language } = services.preferences;
  if (isServer(application)) return;

  whenStarted(async () => {
    const { iconPath, mainWindow, shell } = await desktop;
    const awake = new KeepAwake({
      enabled: () => {
        const { keepAwake, keepAwakeOnBattery } = appBehavior.get();
        return keepAwake && !shell.unsupported.has('keep-awake') && (keepAwakeOnBattery || runsOnBattery() !== true);
      },
      // TODO(routines): the time of the next run, and a sync whenever the routines change.
      nextRoutineAt: () => null,
      turnRunning: () => services.agentService.getRuntimeSnapshot().activeTurns.length > 0,
      start: () => void shell.keepAwake.hold().catch(report('The computer may fall asleep while agents work.')),
      stop: () => void shell.keepAwake.release().catch(report('The computer was not allowed to sleep again.')),
      log: (message) => logger.info(message),
    });
    teardown.push('host', 'keeping the computer awake', () => awake.dispose());
    awake.sync();
    appBehavior.subscribe(() => awake.sync());
    services.agentEvents.subscribe(({ type }) => {
      if (type === 'turn-started' || type === 'turn-completed') awake.sync();
    });

    if (shell.isHeadless) return;
    const tray = createBackgroundTray({
      icon: iconPath,
      translate: language.translate,
      open: () => void mainWindow.present().catch(report('The main window did not open.')),
      quit: () => void services.quitting.request().catch(report('The application did not quit.')),
    });
    teardown.push('host', 'the icon in the panel', () => tray.destroy());
    const sync = () => void tray.sync(appBehavior.get().keepRunningInBackground).catch(report('The panel shows no icon.'));
    sync();
    appBehavior.subscribe(sync);
    language.subscribe(() => void tray.relabel().catch(report('The menu in the panel kept its language.')));
    installLinuxDesktopEntry(process.platform, process.env, iconPath);
    const loginItem = createLoginItem(build);
    if (loginItem) await runCauseEffect(loginItem.refresh());
  });
};
