import { Show } from 'solid-js';
import { CopyButton } from './copy-button.tsx';
import { cx } from './cx.ts';
import './error-reference.css';
import { useText } from './text.tsx';

export interface ErrorReferenceProps {
  /** The short code of a failure. Without one nothing shows. */
  reference: string | null | undefined;
  class?: string | undefined;
}

/** The code of a failure under the sentence that explains it, for a person to copy into a report. */
export const ErrorReference = (props: ErrorReferenceProps) => {
  const { t } = useText();
  return (
    <Show when={props.reference}>
      {(reference) => (
        <div class={cx('tevu-error-reference', props.class)}>
          <span class="tevu-error-reference-code">{t('error.reference.label', { code: reference() })}</span>
          <CopyButton
            iconOnly
            size="icon-xs"
            value={reference()}
            label={t('error.reference.copy')}
            copiedLabel={t('error.reference.copied')}
          />
        </div>
      )}
    </Show>
  );
};
