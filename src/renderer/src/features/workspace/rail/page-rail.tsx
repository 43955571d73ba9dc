import { ProductMark } from '@tevu/brand/product-mark.tsx';
import { MessageCircleIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import './page-rail.css';
import { RailButton } from './rail-button.tsx';

/** The pages of the window. So far there is one. */
export const WorkspacePageRail = () => {
  const { t } = useText();
  return (
    <nav class="page-rail" aria-label={t('app.rail.label')}>
      <ProductMark class="page-rail-mark" />
      <RailButton label={t('sidebar.view.agents')} isCurrent>
        <MessageCircleIcon />
      </RailButton>
    </nav>
  );
};
