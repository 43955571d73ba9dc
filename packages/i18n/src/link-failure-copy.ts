/*
 * Turns the reason of a failed link into a title and a detail in the reader's language.
 * `reasonCopy` lets `copyKeys` pick the two keys and then translates them, so the choice of words
 * does not depend on the language.
 */
import type { SourceKey } from './messages/en/source.ts';
import type { Translate } from './translate.ts';

interface LinkFailureCopy {
  readonly title: string;
  readonly detail: string;
}

interface LinkFailureOptions {
  /** How long the limit still holds, when the other side says so. */
  readonly seconds?: number | null | undefined;
  readonly failedLayer?: 'model' | 'server' | undefined;
}

type Copy = readonly [title: SourceKey, detail: SourceKey];
const UNREACHABLE: Copy = ['error.kind.link.unreachableTitle', 'error.kind.link.unreachableDetail'];
const STALLED: Copy = ['error.kind.link.stalledTitle', 'error.kind.link.stalledDetail'];

const copyKeys = (reason: string, { seconds, failedLayer }: LinkFailureOptions): Copy => {
  switch (reason) {
    case 'rate-limit': {
      // Zero seconds count as a known wait; only null and undefined do not. A named layer
      // outweighs both: with 30 seconds and the layer "server" the detail is still
      // `error.kind.rateLimit`.
      const wait = seconds == null ? 'error.kind.link.rateLimitUnknown' : 'error.kind.link.rateLimitDetail';
      return ['error.kind.link.rateLimitTitle', failedLayer ? 'error.kind.rateLimit' : wait];
    }
    case 'service':
      return ['error.kind.link.serviceTitle', failedLayer ? 'error.kind.service' : 'error.kind.link.serviceDetail'];
    case 'auth':
      return ['error.kind.link.authTitle', 'error.kind.link.authDetail'];
    case 'network':
      return failedLayer === 'model' ? UNREACHABLE : ['error.kind.link.offlineTitle', 'error.kind.link.offlineDetail'];
    case 'timeout':
      // A model that timed out shares the title of an unreachable one but keeps a detail of its
      // own.
      return failedLayer === 'model' ? [UNREACHABLE[0], 'error.kind.timeout'] : STALLED;
    case 'model-stalled':
      return STALLED;
    case 'version-mismatch':
      return ['error.kind.link.versionTitle', 'error.kind.link.versionDetail'];
    case 'model-unreachable':
      return UNREACHABLE;
    // The reason is any string, so an unfamiliar one still gets a text.
    default:
      return ['error.kind.link.unknownTitle', 'error.kind.link.unknownDetail'];
  }
};

/** What to say about a failed link; `subject` names the server or the model. */
export const reasonCopy = (
  t: Translate<SourceKey>,
  reason: string,
  subject: string,
  options: LinkFailureOptions = {},
): LinkFailureCopy => {
  const [title, detail] = copyKeys(reason, options);
  // The 0 never reaches `rateLimitDetail`, which is chosen only when the seconds are known.
  return { title: t(title, { subject }), detail: t(detail, { seconds: options.seconds ?? 0 }) };
};
