import type { ProviderRef } from '@tevu/contracts/agents';
import type { JSX } from 'solid-js';

/** What the composer must know of its agent: an agent's summary or profile fits. */
export interface ComposerAgent {
  readonly id: string;
  readonly name: string;
  readonly threadId: string | null;
  readonly provider: ProviderRef;
  readonly model: string;
}

export interface ComposerProps {
  readonly agent: ComposerAgent;
  readonly serverId: string;
  /** Beside the add button: the choice of provider and model. */
  readonly modelChoice?: JSX.Element;
}

/** Where a person writes to an agent: notices, the messages that wait, and the field. It fills the width that it gets. */
export const Composer = (_props: ComposerProps): JSX.Element => null;
