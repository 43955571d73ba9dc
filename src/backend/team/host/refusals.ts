import type { SourceKey } from '@tevu/i18n/messages/en/source';
import { sourceText } from '@tevu/i18n/source-text';
import { causeHelpers, wrappingFailure } from '../../core/effect-boundary.ts';

/** What kind of refusal it is, for whoever answers over the network. */
export type TeamRefusalKind = 'invalid' | 'sign-in' | 'forbidden' | 'missing' | 'conflict';

/** A refusal with words for the person. */
export class TeamRefusal extends Error {
  override readonly name = 'TeamRefusal';
  readonly kind: TeamRefusalKind;

  constructor(kind: TeamRefusalKind, message: string) {
    super(message);
    this.kind = kind;
  }
}
export const refuse = (kind: TeamRefusalKind, key: SourceKey, parameters?: Readonly<Record<string, number>>): TeamRefusal =>
  new TeamRefusal(kind, parameters ? sourceText(key, parameters) : sourceText(key));

/** Its cause is a `TeamRefusal`, or what went wrong with the file. */
export class TeamStoreFailed extends wrappingFailure('TeamStoreFailed') {}
export const { io, rewrap } = causeHelpers(TeamStoreFailed);
