import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { Alert, AlertContent, AlertDescription } from '@tevu/ui/alert.tsx';
import { ErrorReference } from '@tevu/ui/error-reference.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';

export interface Failure {
  readonly reason: unknown;
  readonly fallback: MessageKey;
}

/** Why an agent could not be drafted or made. */
export const SetupFailure = (props: { readonly failure: Failure | null }) => {
  const { t, errorDetails } = useText();
  return (
    <Show when={props.failure && errorDetails(props.failure.reason, t(props.failure.fallback))}>
      {(details) => (
        <Alert tone="danger" role="alert">
          <AlertContent>
            <AlertDescription>{details().message}</AlertDescription>
            <ErrorReference reference={details().reference} />
          </AlertContent>
        </Alert>
      )}
    </Show>
  );
};
