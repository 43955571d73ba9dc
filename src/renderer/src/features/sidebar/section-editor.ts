import type { SidebarLayoutAction, SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal } from 'solid-js';

type Target =
  /** The chat goes into the new section. */
  { readonly kind: 'create'; readonly agentId?: string | undefined } | { readonly kind: 'rename'; readonly sectionId: string };

interface SectionEditor {
  readonly target: Target;
  readonly name: string;
  readonly error: string | null;
  readonly saving: boolean;
}

interface SectionEditorOptions {
  readonly layout: () => SidebarLayoutSnapshot;
  readonly mutate: (action: SidebarLayoutAction) => Promise<unknown>;
  /** The name is edited in its place: it must be in sight. */
  readonly onExpand: () => void;
}

/** The name of a section, while the person writes it. */
export const createSectionEditor = ({ layout, mutate, onExpand }: SectionEditorOptions) => {
  const { t, errorMessage } = useText();
  const [sectionEditor, setEditor] = createSignal<SectionEditor | null>(null);
  let nameInput: HTMLInputElement | null = null;

  const open = (target: Target, name: string): void => {
    onExpand();
    setEditor({ target, name, error: null, saving: false });
    nameInput?.focus();
  };
  const refuse = (error: string): void => {
    setEditor((editor) => editor && { ...editor, error, saving: false });
    nameInput?.focus();
  };
  const errorOf = (name: string, { target }: SectionEditor): string | null => {
    if (name === '') return t('sidebar.section.nameRequired');
    const isTaken = layout().sections.some(
      (section) =>
        section.name.toLocaleLowerCase() === name.toLocaleLowerCase() &&
        !(target.kind === 'rename' && target.sectionId === section.id),
    );
    return isTaken ? t('sidebar.section.nameUnique') : null;
  };

  return {
    sectionEditor,
    startCreateSection: (agentId?: string): void => open({ kind: 'create', agentId }, ''),
    startRenameSection: (sectionId: string): void => {
      const section = layout().sections.find(({ id }) => id === sectionId);
      if (section) open({ kind: 'rename', sectionId }, section.name);
    },
    updateSectionEditorName: (name: string): void => {
      setEditor((editor) => editor && { ...editor, name });
    },
    cancelSectionEditor: (): void => {
      if (!sectionEditor()?.saving) setEditor(null);
    },
    saveSectionEditor: async (): Promise<void> => {
      const editor = sectionEditor();
      if (!editor || editor.saving) return;
      const name = editor.name.trim();
      const error = errorOf(name, editor);
      if (error !== null) return refuse(error);
      setEditor({ ...editor, error: null, saving: true });
      const { target } = editor;
      try {
        await mutate(
          target.kind === 'create'
            ? { type: 'create', name, ...(target.agentId !== undefined && { agentId: target.agentId }) }
            : { type: 'rename', sectionId: target.sectionId, name },
        );
        setEditor(null);
      } catch (failure) {
        refuse(errorMessage(failure, t('sidebar.section.saveFailed')));
      }
    },
    /** The field tells when it comes and when it goes, so that it can be given the focus. */
    setSectionNameInput: (input: HTMLInputElement): void => {
      nameInput = input;
    },
    releaseSectionNameInput: (input: HTMLInputElement): void => {
      if (nameInput === input) nameInput = null;
    },
  };
};
