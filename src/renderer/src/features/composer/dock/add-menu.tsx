/*
 * Renders the plus button of the composer with its menu: files, a skill, text formats, the preview
 * switch and whatever the chat passes as children. It changes no text itself; choices go out
 * through callbacks, and the preview state comes back in through props. Files take another way:
 * the menu item clicks a hidden file field, and no callback here receives what was picked.
 */
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import {
  CodeIcon,
  EyeIcon,
  ItalicIcon,
  LetterBIcon,
  LinkIcon,
  PaperclipIcon,
  PlusIcon,
  SparklesIcon,
  TypeIcon,
} from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { DropdownMenu } from '@tevu/ui/menu.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { For, type JSX, Show } from 'solid-js';
import type { TextFormat } from '../editor/markdown-formats.ts';

/**
 * `isDisabled` blocks the whole menu, `isImporting` only the item for files, so formats and skills
 * stay usable during an import.
 */
interface AddMenuProps {
  readonly isDisabled?: boolean;
  /** Which files the host takes, as a file field's filter; every kind when absent. */
  readonly accept?: string | undefined;
  /** Files are on their way already. */
  readonly isImporting?: boolean;
  /**
   * Called with one of the four formats in `formats`; applying it to the text is left to the
   * parent.
   */
  readonly onFormat: (format: TextFormat) => void;
  /** The message is shown as it will look. */
  readonly isPreviewed: boolean;
  /**
   * Gets the wanted state. The check mark follows `isPreviewed`, so it is the parent that has to
   * take the new value over.
   */
  readonly onPreviewChange: (isPreviewed: boolean) => void;
  /** Absent while there are no skills. */
  readonly onUseSkill?: (() => void) | undefined;
  /** More that a chat offers. */
  readonly children?: JSX.Element;
}

/**
 * The order here is the order in the menu. Icons are functions because a Solid element is a real
 * DOM node, which can stand in only one place: each rendering of the items needs a new one.
 */
const formats: readonly { readonly format: TextFormat; readonly label: MessageKey; readonly icon: () => JSX.Element }[] = [
  { format: 'bold', label: 'composer.format.bold', icon: () => <LetterBIcon /> },
  { format: 'italic', label: 'composer.format.italic', icon: () => <ItalicIcon /> },
  { format: 'code', label: 'composer.format.code', icon: () => <CodeIcon /> },
  { format: 'link', label: 'composer.format.link', icon: () => <LinkIcon /> },
];

/** What can join the words of a message. */
export const AddMenu = (props: AddMenuProps) => {
  const { t } = useText();
  // Filled by `ref` while the component renders, hence the `!`. It is read only when an item is
  // selected, which is later.
  let picker!: HTMLInputElement;
  // The file field stands outside the menu, so it remains in the document when the menu's content
  // goes away. In the skill item, `useSkill()()` first reads the current callback from the
  // accessor of `Show` and then runs it.
  return (
    <>
      {/* The bridge takes the files of a marked field. */}
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        tabindex={-1}
        accept={props.accept}
        data-tevu-attachment-picker="true"
        aria-hidden="true"
      />
      <DropdownMenu placement="top-start" gutter={8} modal={false}>
        <DropdownMenu.Trigger as={IconButton} label={t('composer.add.label')} disabled={props.isDisabled} data-sound-open="">
          <PlusIcon />
        </DropdownMenu.Trigger>
        <DropdownMenu.Content aria-label={t('composer.add.label')}>
          <DropdownMenu.Item icon={<PaperclipIcon />} disabled={props.isImporting} onSelect={() => picker.click()}>
            {t('composer.add.files')}
          </DropdownMenu.Item>
          <Show when={props.onUseSkill}>
            {(useSkill) => (
              <DropdownMenu.Item icon={<SparklesIcon />} onSelectAfterClose={() => useSkill()()}>
                {t('composer.add.skill')}
              </DropdownMenu.Item>
            )}
          </Show>
          <DropdownMenu.Sub>
            <DropdownMenu.SubTrigger icon={<TypeIcon />}>{t('composer.format.label')}</DropdownMenu.SubTrigger>
            <DropdownMenu.SubContent>
              <DropdownMenu.CheckboxItem icon={<EyeIcon />} checked={props.isPreviewed} onChange={props.onPreviewChange}>
                {t('composer.format.preview')}
              </DropdownMenu.CheckboxItem>
              <DropdownMenu.Separator />
              <For each={formats}>
                {({ format, label, icon }) => (
                  <DropdownMenu.Item icon={icon()} onSelectAfterClose={() => props.onFormat(format)}>
                    {t(label)}
                  </DropdownMenu.Item>
                )}
              </For>
            </DropdownMenu.SubContent>
          </DropdownMenu.Sub>
          {props.children}
        </DropdownMenu.Content>
      </DropdownMenu>
    </>
  );
};
