/*
 * Draws the sections of the sidebar: a head that opens and closes a list of chat rows, and a field
 * that takes the place of the head while the section is renamed. The group itself holds no state;
 * whether it is open, its chats and its actions come in as props. The layout section fills these
 * from the sidebar and navigation contexts and hands clicks back to them. The name being edited
 * also lives in the sidebar context, so the field only reports input, saving and cancelling.
 */
import { ChevronDownIcon, EllipsisIcon, PlusIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createUniqueId, For, type JSX, onCleanup, onMount, Show, untrack } from 'solid-js';
import { useAgents } from '../workspace/agents-context.tsx';
import type { ListedChat } from '../workspace/chats/chat-kind.ts';
import { isCustomSection, PEOPLE_SECTION } from './chat-groups.ts';
import { SidebarChatRow } from './chat-row.tsx';
import { isSameList, useSidebarNav } from './sidebar-nav-context.tsx';
import './sidebar-section.css';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { openRowMenu } from './row-menu.ts';
import { useSidebar } from './sidebar-context.tsx';

interface SidebarGroupProps {
  /** What the head is known by in the list. */
  readonly groupKey: string;
  readonly name: string;
  readonly chats: readonly ListedChat[];
  /**
   * The owner decides this. A click only calls onToggle, and the group changes when the new value
   * comes back.
   */
  readonly isOpen: boolean;
  readonly onToggle: () => void;
  /** Where its chats can be put, if it is a section of the layout. */
  readonly sectionId?: string;
  /** Stands in place of the head while its name is edited. */
  readonly editor?: JSX.Element;
  readonly actions?: JSX.Element;
  /** Shown instead of chats. */
  readonly empty?: string;
}

/** Chats under one name, which opens and closes them. */
export const SidebarGroup = (props: SidebarGroupProps) => {
  const { t } = useText();
  // The list decides which item can be reached with Tab; the other heads get -1 and take the focus
  // only from code or a click.
  const list = useSidebarNav();
  // Ties the button to its list. A closed list is hidden, not removed, so the id that
  // aria-controls names stays in the page.
  const bodyId = createUniqueId();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for the fields of a form
    <div class="sidebar-section" role="group" aria-label={props.name} data-section-id={props.sectionId}>
      <Show when={!props.editor} fallback={props.editor}>
        <div class="sidebar-section-head" draggable={props.sectionId !== undefined}>
          <button
            type="button"
            class="sidebar-section-toggle"
            data-item={props.groupKey}
            data-sound-open={props.isOpen ? undefined : ''}
            data-sound-close={props.isOpen ? '' : undefined}
            aria-expanded={props.isOpen}
            aria-controls={bodyId}
            aria-label={t('sidebar.section.toggle', { name: props.name, count: props.chats.length })}
            tabIndex={list.isTabStop(props.groupKey) ? 0 : -1}
            onClick={props.onToggle}
          >
            <span class="sidebar-cut">{props.name}</span>
            <ChevronDownIcon size="sm" class={props.isOpen ? undefined : 'sidebar-section-chevron-collapsed'} />
            <Show when={!props.isOpen}>
              <span class="sidebar-section-count" aria-hidden="true">
                {props.chats.length}
              </span>
            </Show>
          </button>
          {props.actions}
        </div>
      </Show>
      <ul id={bodyId} hidden={!props.isOpen}>
        <For each={props.chats} fallback={props.empty && <li class="sidebar-section-empty">{props.empty}</li>}>
          {(chat) => <SidebarChatRow chat={chat} />}
        </For>
      </ul>
    </div>
  );
};

/** The name of a section, while the person writes it. */
export const SidebarSectionEditor = () => {
  const { t } = useText();
  const sidebar = useSidebar();
  const errorId = createUniqueId();
  const { focusItem, keepFocus } = useSidebarNav();
  // Read once and untracked: the editor's state may be gone by the time the field is removed, and
  // leave still has to know what was edited.
  const target = untrack(sidebar.sectionEditor)?.target;
  let input!: HTMLInputElement;
  /** The focus goes on to the section that has its name now. */
  const leave = (): void => {
    sidebar.releaseSectionNameInput(input);
    // If the focus is already elsewhere, the person has moved on, and it must not be pulled back.
    if (document.activeElement !== input) return;
    // A rename returns to its own section. Otherwise the last section of the layout is taken, and
    // with no sections at all there is no id.
    const sectionId = target?.kind === 'rename' ? target.sectionId : sidebar.sidebarLayout().sections.at(-1)?.id;
    // Waits for the running update to end, since the head that should get the focus is not drawn
    // while the field stands in its place.
    queueMicrotask(() => (sectionId === undefined ? keepFocus() : focusItem(sectionId)));
  };
  onMount(() => {
    sidebar.setSectionNameInput(input);
    input.focus();
    input.select();
    input.scrollIntoView({ block: 'nearest' });
    // Registered only once the input exists and has been handed to the sidebar, so leave has an
    // input to release and compare.
    onCleanup(leave);
  });
  const followKeys = (event: KeyboardEvent): void => {
    // What is typed in the name must not reach key handlers further up, which could take it for a
    // command. This comes before the check for composing, so those keys stay here too.
    event.stopPropagation();
    // The keys belong to the input method while it composes.
    if (event.isComposing || event.keyCode === 229) return;
    if (event.key === 'Enter') void sidebar.saveSectionEditor();
    else if (event.key === 'Escape') sidebar.cancelSectionEditor();
    else return;
    // Reached only by Enter and Escape. Other keys have returned by now and keep their usual
    // effect in the field.
    event.preventDefault();
  };
  // Read anew at each place in the markup, with a fallback where it is null, because the editor
  // can close while the field is still drawn. Losing the focus cancels the edit.
  const editor = sidebar.sectionEditor;
  return (
    <div class="sidebar-section-form">
      <input
        ref={input}
        class="sidebar-section-editor"
        value={editor()?.name ?? ''}
        maxLength={INPUT_LIMITS.sidebarSectionName}
        autocomplete="off"
        aria-label={t(editor()?.target.kind === 'rename' ? 'sidebar.section.renameLabel' : 'sidebar.section.newNameLabel')}
        aria-invalid={editor()?.error ? 'true' : undefined}
        aria-describedby={editor()?.error ? errorId : undefined}
        readOnly={editor()?.saving}
        onInput={(event) => sidebar.updateSectionEditorName(event.currentTarget.value)}
        onKeyDown={followKeys}
        onBlur={() => sidebar.cancelSectionEditor()}
      />
      <div id={errorId} role="alert" class="sidebar-section-error">
        {editor()?.error}
      </div>
    </div>
  );
};

/** A section of the layout with its chats. */
export const SidebarLayoutSection = (props: { readonly sectionId: string }) => {
  const { t } = useText();
  const { openAgentSetup } = useAgents();
  const list = useSidebarNav();
  const sidebar = useSidebar();
  // Taken out of the props once, so an instance belongs to one section for as long as it lives.
  const { sectionId } = props;
  // A recomputed list that isSameList finds equal does not replace the old one, so the rows are
  // left alone.
  const chats = createMemo(() => list.chatsOf(sectionId), undefined, { equals: isSameList });
  const name = () => list.sectionLabel(sectionId);
  const isRenamed = (): boolean => {
    const target = sidebar.sectionEditor()?.target;
    // Both checks are needed: an editor for a new section, or for renaming another one, leaves
    // this head in place.
    return target?.kind === 'rename' && target.sectionId === sectionId;
  };
  // Decides where a new agent goes: a custom section passes its own id, the others pass null.
  const isCustom = () => isCustomSection(sidebar.sidebarLayout(), sectionId);
  // The people section gets no button for a new agent, and the menu button shows only while the
  // layout can be changed. Both are out of the Tab order.
  return (
    <SidebarGroup
      groupKey={sectionId}
      sectionId={sectionId}
      name={name()}
      chats={chats()}
      isOpen={!sidebar.sectionIsCollapsed(sectionId)}
      onToggle={() => sidebar.toggleSection(sectionId)}
      empty={t('sidebar.section.empty')}
      editor={isRenamed() ? <SidebarSectionEditor /> : undefined}
      actions={
        <span class="sidebar-section-actions">
          <Show when={sectionId !== PEOPLE_SECTION}>
            <IconButton
              size="icon-xs"
              tabIndex={-1}
              label={t('sidebar.sectionMenu.newAgent', { name: name() })}
              onClick={() => openAgentSetup({ sectionId: isCustom() ? sectionId : null })}
            >
              <PlusIcon />
            </IconButton>
          </Show>
          <Show when={sidebar.layoutMutable()}>
            <IconButton
              size="icon-xs"
              tabIndex={-1}
              label={t('sidebar.agentMenu.label', { name: name() })}
              onClick={(event) => openRowMenu(event.currentTarget)}
            >
              <EllipsisIcon />
            </IconButton>
          </Show>
        </span>
      }
    />
  );
};
