import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { onCleanup } from 'solid-js';
import { appPort } from '../../ports.ts';

/** Tells the person that a link opened elsewhere, because the program of their choice did not start. */
export const LinkFallback = (): null => {
  const { t } = useText();
  onCleanup(
    appPort().onExternalLinkFallback(({ name }) => {
      const description = t('settings.externalLinks.fallback.description');
      toast.warning(t('settings.externalLinks.fallback.title', { name }), { description });
    }),
  );
  return null;
};
