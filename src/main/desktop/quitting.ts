import type { Application } from '../application.ts';

/** The ways out that a person takes. Agents that work are not stopped without a question; a signal of the system asks nobody. */
export class Quitting {
  readonly #application: Application;
  #isAsking = false;

  constructor(application: Application) {
    this.#application = application;
  }

  async request(): Promise<void> {
    const { shutDown } = this.#application;
    if (shutDown.hasBegun || this.#isAsking) return;
    this.#isAsking = true;
    try {
      if (await this.#mayStop()) await shutDown.quit();
    } finally {
      this.#isAsking = false;
    }
  }

  /** False when the window is the last one and its end would end the application while agents work: then the person is asked. */
  mayClose(isLastWindow: boolean): boolean {
    const { services, shutDown } = this.#application;
    const endsApplication = isLastWindow && !services.preferences.appBehavior.get().keepRunningInBackground;
    if (!endsApplication || shutDown.hasBegun || this.#working() === 0) return true;
    void this.request();
    return false;
  }

  async #mayStop(): Promise<boolean> {
    const { desktop, services } = this.#application;
    const count = this.#working();
    const { mainWindow, messageBoxes, shell } = await desktop;
    if (count === 0 || shell.isHeadless) return true;
    const { translate } = services.preferences.language;
    const answer = await messageBoxes.ask({
      title: translate('menu.quit.title', { count }),
      detail: translate(services.preferences.appBehavior.get().keepRunningInBackground ? 'menu.quit.runsOn' : 'menu.quit.detail'),
      buttons: [translate('menu.quit.stay'), translate('menu.trayQuit')],
      over: mainWindow.current?.normalBounds,
    });
    return answer === 1;
  }

  #working(): number {
    const { activeTurns } = this.#application.services.agentService.getRuntimeSnapshot();
    return new Set(activeTurns.map(({ agentId }) => agentId)).size;
  }
}
