/** Brings a client from "made" to "signed in". Whatever fails or is interrupted on the way leaves no process behind. */
import { agentProviderDescriptor } from '@tevu/contracts/agent-providers';
import { decodeRecord } from '@tevu/contracts/decoder-kit';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { createTevuLogger, redactText } from '../../core/logger.ts';
import { decodeAccountReadResult } from '../clients/account-records.ts';
import { type AgentProviderClient, ProviderClientOperationError } from '../clients/contract.ts';
import type { ProviderAccount, ProviderDriver } from '../clients/drivers/driver.ts';
import { isProviderTimeout, shortenDiagnostic } from '../clients/provider-diagnostics.ts';
import { AgentProcessExitError, ProviderSignInError } from '../clients/provider-failures.ts';

const logger = createTevuLogger('provider-runtime');

const INITIALIZE = {
  clientInfo: { name: 'tevu', title: 'Tevu', version: '0.1.0' },
  capabilities: { experimentalApi: true, mcpServerOpenaiFormElicitation: true },
};

const asOperationError = (cause: unknown): ProviderClientOperationError =>
  new ProviderClientOperationError({ cause: cause instanceof Error ? cause : new Error(String(cause)) });

/** Starts the program and waits until it takes requests. The caller stops the client, also after a failure. */
export const connectClient = (
  client: AgentProviderClient,
  startTimeoutMs: number,
): Effect.Effect<void, ProviderClientOperationError> =>
  Effect.gen(function* () {
    const started = performance.now();
    const tell = (message: string, more?: object) =>
      logger.info(message, { provider: client.provider, durationMs: Math.round(performance.now() - started), ...more });
    const decode = (value: unknown) => decodeRecord(value, 'initialize response');
    yield* Effect.try({ try: () => client.start(), catch: asOperationError });
    yield* client.request('initialize', INITIALIZE, decode, { timeoutMs: startTimeoutMs }).pipe(
      Effect.tapError((failure) =>
        Effect.sync(() =>
          tell('A provider did not start.', {
            timedOut: isProviderTimeout(failure),
            message: shortenDiagnostic(redactText(failure.message)),
          }),
        ),
      ),
    );
    tell('A provider answered initialize.');
    yield* Effect.try({ try: () => client.notify?.('initialized'), catch: asOperationError });
  });

/**
 * The account that the program uses. A program that needs no sign-in, such as one with a model server of the person's own, has
 * none and is ready all the same.
 */
export const readAccount = (
  client: AgentProviderClient,
  { validateAccount }: Pick<ProviderDriver, 'validateAccount'>,
  timeoutMs?: number,
): Effect.Effect<ProviderAccount, ProviderClientOperationError> =>
  client
    .request('account/read', { refreshToken: true }, decodeAccountReadResult, timeoutMs === undefined ? {} : { timeoutMs })
    .pipe(
      Effect.flatMap(({ account, requiresOpenaiAuth }) =>
        Effect.try({
          try: () => {
            const { signInMessage } = agentProviderDescriptor(client.provider);
            if (!account && requiresOpenaiAuth) throw new ProviderSignInError(sourceText(signInMessage));
            validateAccount?.(account);
            return account;
          },
          catch: asOperationError,
        }),
      ),
    );

const withLastWords = (failure: ProviderClientOperationError): Error =>
  failure.cause instanceof AgentProcessExitError ? failure.cause.withDetail(redactText) : failure.cause;

/** A client that is ready for work; from then on the caller owns it. */
export const signedInClient = (
  client: AgentProviderClient,
  driver: ProviderDriver,
  startTimeoutMs: number,
): Effect.Effect<ProviderAccount, Error> =>
  connectClient(client, startTimeoutMs).pipe(
    Effect.andThen(readAccount(client, driver)),
    Effect.mapError(withLastWords),
    Effect.onError(() => client.stop()),
  );
