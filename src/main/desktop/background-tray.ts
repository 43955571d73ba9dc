import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { Translate } from '@tevu/i18n/translate';
import { Tray, type TrayContent, type TrayPicture } from '@tevu/shell/tray';

export interface BackgroundTrayOptions {
  /** The file of the application's icon. */
  readonly icon: string;
  readonly translate: Translate<MessageKey>;
  readonly open: () => void;
  readonly quit: () => void;
}

/** For ordinary screens and for those with twice as many pixels. */
const SIZES = [32, 64];

const trayIcon = async (icon: string): Promise<TrayPicture[]> => {
  const { default: sharp } = await import('sharp');
  return Promise.all(
    SIZES.map(async (size) => ({
      size,
      pixels: await sharp(icon, { density: 300 }).resize(size, size).ensureAlpha().raw().toBuffer(),
    })),
  );
};

/** The way back to a closed window, and the way to quit, while the application runs on without one. */
export const createBackgroundTray = ({ icon, translate, open, quit }: BackgroundTrayOptions) => {
  let tray: Promise<Tray | null> = Promise.resolve(null);
  let isShown = false;
  // some desktops show the menu on a click and do not tell of the click, so it opens the window too
  const content = (): TrayContent => ({
    tooltip: translate('menu.trayTooltip'),
    menu: [{ label: translate('menu.trayOpen'), run: open }, null, { label: translate('menu.trayQuit'), run: quit }],
  });
  const destroy = async (): Promise<void> => {
    isShown = false;
    const shown = await tray.catch(() => null);
    await shown?.close();
  };
  return {
    sync: async (keepRunningInBackground: boolean): Promise<void> => {
      if (keepRunningInBackground === isShown) return;
      if (!keepRunningInBackground) return destroy();
      isShown = true;
      const before = tray;
      tray = before.then(async () => Tray.open({ id: 'tevu', pictures: await trayIcon(icon), onClicked: open, ...content() }));
      await tray;
    },
    relabel: async (): Promise<void> => {
      const shown = await tray.catch(() => null);
      if (isShown) shown?.update(content());
    },
    destroy,
  };
};
export type BackgroundTray = ReturnType<typeof createBackgroundTray>;
