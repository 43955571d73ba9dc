import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { isWithin, realPlace } from '../../backend/attachments/paths.ts';

/** In the home folder: whoever reads one can act in the person's name elsewhere. */
const CREDENTIALS = [
  '.aws',
  '.azure',
  '.config/gcloud',
  '.config/gh',
  '.docker/config.json',
  '.git-credentials',
  '.gnupg',
  '.kube',
  '.local/share/keyrings',
  '.netrc',
  '.npmrc',
  '.password-store',
  '.pypirc',
  '.ssh',
  'AppData/Roaming/Microsoft/Credentials',
  'AppData/Roaming/Microsoft/Protect',
  'Library/Keychains',
];

interface Options {
  /** Never shown, whoever wants to see them. */
  readonly closedPlaces: () => readonly string[];
  /** Asks the person where no page can answer for them. */
  readonly ask: (path: string) => Promise<boolean>;
}

/** Files beyond the reach of their agent. Its words could name any file of the computer, and so could a page that was taken over. */
export class OutsideFiles {
  readonly #options: Options;
  /** What the person has allowed since the start: folders, since agents work on several files of one. */
  readonly #allowed = new Set<string>();
  #asking: { readonly folder: string; readonly answer: Promise<boolean> } | null = null;

  constructor(options: Options) {
    this.#options = options;
  }

  isClosed(path: string): boolean {
    const places = [...CREDENTIALS.map((place) => join(homedir(), place)), ...this.#options.closedPlaces()];
    return places.some((place) => {
      const closed = realPlace(place) ?? place;
      return closed === path || isWithin(closed, path);
    });
  }

  /** `path`: with every link followed. */
  async mayShow(path: string, { mayAsk }: { readonly mayAsk: boolean }): Promise<boolean> {
    const folder = dirname(path);
    if (this.#allowed.has(folder)) return true;
    if (this.#asking?.folder === folder) return this.#asking.answer;
    // One question at a time: more of them would be answered without a look.
    if (!mayAsk || this.#asking !== null) return false;
    const answer = this.#options.ask(path);
    this.#asking = { folder, answer };
    try {
      const isAllowed = await answer;
      if (isAllowed) this.#allowed.add(folder);
      return isAllowed;
    } finally {
      this.#asking = null;
    }
  }
}
