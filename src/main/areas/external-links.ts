import { join } from 'node:path';
import { openExternal } from '@tevu/shell/system-opener';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';
import type { Application, Builders } from '../application.ts';
import { ExternalLinkOpener, ExternalLinkPreferenceStore } from '../desktop/external-links.ts';

const logger = createTevuLogger('external-links');

interface ExternalLinks {
  readonly preference: ExternalLinkPreferenceStore;
  readonly opener: ExternalLinkOpener;
}

declare module '../application.ts' {
  interface Services {
    readonly externalLinks: ExternalLinks;
  }
}

export const builders = {
  externalLinks: ({ events, folders }) => {
    const preference = new ExternalLinkPreferenceStore(join(folders.userData, 'preferences', 'external-links.json'));
    const opener = new ExternalLinkOpener({
      preference: () => preference.get(),
      platform: process.platform,
      openDefault: openExternal,
      onFallback: (name) => events.send('app', 'externalLinkFallback', { name }),
    });
    return { preference, opener };
  },
} satisfies Builders;

export const register = ({ services }: Application): void => {
  runCauseEffect(services.externalLinks.preference.load()).catch((failure) =>
    logger.error('Links open in the default browser, because the choice could not be read.', failure),
  );
};
