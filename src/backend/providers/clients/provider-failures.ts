/** Failures of agent programs that the rest of the application tells apart. */

/** The program has no signed-in account. The message is shown to the person as it is. */
export class ProviderSignInError extends Error {
  override readonly name = 'ProviderSignInError';
}

/** The program no longer knows the session that a conversation wants to go on with. */
export class MissingProviderSessionError extends Error {
  override readonly name = 'MissingProviderSessionError';
}

const EXIT_DETAIL_LIMIT = 500;

/** The program ended. Its last words are kept apart, because only some who hear of it may show them. */
export class AgentProcessExitError extends Error {
  override readonly name = 'AgentProcessExitError';
  readonly #detail: string | null;

  constructor(message: string, { detail = null, cause }: { readonly detail?: string | null; readonly cause?: unknown } = {}) {
    super(message, { cause });
    this.#detail = detail;
  }

  /** The same failure with the last words in its message. They are redacted whole, since half a secret is no longer known as one. */
  withDetail(redact: (text: string) => string): AgentProcessExitError {
    if (this.#detail === null) return this;
    const detail = redact(this.#detail).slice(0, EXIT_DETAIL_LIMIT);
    return new AgentProcessExitError(`${this.message} ${detail}`, { cause: this.cause });
  }
}
