import { type PageKeySettings, pageKeysPart } from './page-keys-part.ts';
import type { PageEvent, PageScope } from './page-scope.ts';
import type { DevToolsSession } from './pipe.ts';

/**
 * Runs first in every frame, where the browser must not act as a browser either. One that belongs to no origin shows what a
 * stranger wrote, and no policy can forbid it to call other browsers: such a call carries data to any address.
 */
function frameGuardPart(settings: PageKeySettings, browserKeys: typeof pageKeysPart): void {
  const frame = globalThis as unknown as PageScope;
  if (frame.top !== frame.self) {
    const isBrowserKey = browserKeys(settings);
    const keepInside = (event: PageEvent) => {
      if (event.type === 'contextmenu' || isBrowserKey(event)) event.preventDefault();
    };
    frame.addEventListener('keydown', keepInside, { capture: true });
    frame.addEventListener('contextmenu', keepInside, { capture: true });
  }
  if (frame.origin !== 'null') return;
  for (const name of Object.getOwnPropertyNames(frame)) if (/^(?:webkit)?RTC/.test(name)) delete frame[name];
}

/**
 * Guards the frames of a page, or of another frame. Those that are served wait for it. One that the application makes out of a text
 * does not, so what a stranger wrote must be served.
 */
export const guardFrames = async (session: DevToolsSession, keys: PageKeySettings): Promise<void> => {
  session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const target = session.sibling(sessionId);
    const guarded = targetInfo.type === 'iframe' ? guardFrames(target, keys) : Promise.resolve();
    guarded
      .then(() => target.send('Runtime.runIfWaitingForDebugger'))
      // the frame went away meanwhile
      .catch(() => {});
  });
  await Promise.all([
    session.send('Page.enable'),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `(${frameGuardPart})(${JSON.stringify(keys)}, ${pageKeysPart})`,
      runImmediately: true,
    }),
    session.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      // Chromium pauses new workers as well, and only an attached session can let them run.
      filter: [{ type: 'iframe' }, { type: 'worker' }],
    }),
  ]);
};
