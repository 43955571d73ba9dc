import type { SidebarSection } from '@tevu/contracts/sidebar-layout';
import { Select } from '@tevu/ui/select.tsx';
import { useText } from '@tevu/ui/text.tsx';

interface AgentSectionSelectProps {
  readonly sections: readonly SidebarSection[];
  /** Null, or the id of a section that is gone: no section. */
  readonly value: string | null;
  readonly disabled?: boolean | undefined;
  readonly onChange: (sectionId: string | null) => void;
}

/** The choice of no section. No section has such an id. */
const NO_SECTION = '+none';

/** The section of the sidebar in which an agent stands. */
export const AgentSectionSelect = (props: AgentSectionSelectProps) => {
  const { t } = useText();
  const choices = () => [{ id: null, name: t('agent.prompt.noSection') }, ...props.sections];
  return (
    <Select<{ readonly id: string | null; readonly name: string }>
      options={choices()}
      value={choices().find(({ id }) => id === props.value) ?? choices()[0]!}
      optionValue={({ id }) => id ?? NO_SECTION}
      optionTextValue="name"
      disabled={props.disabled}
      onChange={(choice) => props.onChange(choice?.id ?? null)}
    />
  );
};
