import { Alert, AlertActions, AlertContent, AlertDescription, AlertTitle } from '@tevu/ui/alert.tsx';
import { Button } from '@tevu/ui/button.tsx';
import { ErrorReference } from '@tevu/ui/error-reference.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { useSetup } from './setup-context.tsx';
import './setup-read-notice.css';

/** Stands in place of the workspace: what the person chose at the first start cannot be read. */
export const SetupReadNotice = () => {
  const { t, errorDetails } = useText();
  const setup = useSetup();
  const reference = () => errorDetails(setup.setupReadFailure(), '').reference;
  return (
    <main class="setup-read-notice">
      <Alert tone="danger" role="alert">
        <AlertContent>
          <AlertTitle>{t('onboarding.readFailed.title')}</AlertTitle>
          <AlertDescription>{t('onboarding.readFailed.description')}</AlertDescription>
          <Show when={reference()}>{(code) => <ErrorReference reference={code()} />}</Show>
        </AlertContent>
        <AlertActions>
          <Button size="sm" loading={setup.setupReadRetrying()} onClick={() => setup.retrySetupRead()}>
            {t('common.retry')}
          </Button>
          <Button size="sm" variant="secondary" onClick={() => setup.setUpAgain()}>
            {t('onboarding.readFailed.setUpAgain')}
          </Button>
        </AlertActions>
      </Alert>
    </main>
  );
};
