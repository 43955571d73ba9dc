import { useText } from '@tevu/ui/text.tsx';
import './empty-workspace.css';

/** A seat that nobody has taken yet: the outline of an agent's face. */
const EmptySeat = () => (
  <svg class="empty-seat" viewBox="0 0 48 48" aria-hidden="true">
    <circle cx="24" cy="24" r="24" />
    <path
      shape-rendering="crispEdges"
      d="M15 6h6v6h-6zM27 6h6v6h-6zM15 12h18v6H15zM9 18h6v6H9zM21 18h6v6h-6zM33 18h6v6h-6zM9 24h30v6H9zM15 30h18v6H15zM15 36h6v6h-6zM27 36h6v6h-6z"
    />
  </svg>
);

/** The sheet of a server without agents. */
export const EmptyWorkspace = () => {
  const { t } = useText();
  return (
    <section class="empty-workspace">
      <EmptySeat />
      <h2>{t('window.empty.title')}</h2>
      <p>{t('window.empty.body')}</p>
    </section>
  );
};
