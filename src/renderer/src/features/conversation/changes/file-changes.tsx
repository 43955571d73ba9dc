import type { FileChange } from '@tevu/contracts/file-changes';
import { Button } from '@tevu/ui/button.tsx';
import { ShownPath } from '@tevu/ui/features/message-text/files/shown-path.tsx';
import { FilePlusIcon, PencilIcon, TrashIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, For, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { visibleLine } from '../cards/approval/approval-reason.ts';
import { type ChangeLine, changeLines, firstChange } from './change-lines.ts';
import './file-changes.css';

const ICONS = { add: FilePlusIcon, change: PencilIcon, delete: TrashIcon } satisfies Record<FileChange['kind'], unknown>;
/** More files than that show only their names until the person opens them. */
const OPEN_AT_FIRST = 4;

const SIGNS = { added: '+', removed: '−', same: '', gap: '' } as const;

const Line = (props: { line: ChangeLine }) => {
  const parts = () => {
    const { text, marked: [start, end] = [0, 0] } = props.line;
    return [text.slice(0, start), text.slice(start, end), text.slice(end)].map(visibleLine);
  };
  return (
    <div class="file-change-line" data-line={props.line.kind}>
      <span class="file-change-number">{props.line.number}</span>
      <span class="file-change-sign">{SIGNS[props.line.kind]}</span>
      <code>
        {parts()[0]}
        <Show when={parts()[1]}>{(marked) => <mark>{marked()}</mark>}</Show>
        {parts()[2]}
      </code>
    </div>
  );
};

const Change = (props: { change: FileChange; isOpen: boolean }) => {
  const { t } = useText();
  const [isWhole, setWhole] = createSignal(false);
  const lines = createMemo(() => changeLines(props.change.hunks));
  const first = createMemo(() => (props.isOpen ? firstChange(lines()) : []));
  const count = (kind: ChangeLine['kind']): number => lines().filter((line) => line.kind === kind).length;
  const counts = createMemo(() => ({ added: count('added'), removed: count('removed') }));
  return (
    <li class="file-change">
      <div class="file-change-head">
        <Dynamic component={ICONS[props.change.kind]} size="sm" />
        <b>{t(`prompt.approval.change.${props.change.kind}`)}</b>
        <span class="file-change-path">
          <ShownPath path={props.change.path} />
          <Show when={props.change.movedTo}>
            {(place) => (
              <>
                {' → '}
                <ShownPath path={place()} />
              </>
            )}
          </Show>
        </span>
        <span class="file-change-counts" role="img" aria-label={t('prompt.approval.change.lines', counts())}>
          <Show when={counts().added > 0}>
            <ins>+{counts().added}</ins>
          </Show>
          <Show when={counts().removed > 0}>
            <del>−{counts().removed}</del>
          </Show>
        </span>
      </div>
      <For each={isWhole() ? lines() : first()}>{(line) => <Line line={line} />}</For>
      <Show when={isWhole() && props.change.isCut}>
        <p class="file-change-note">{t('prompt.approval.change.cut')}</p>
      </Show>
      <Show when={first().length < lines().length || props.change.isCut}>
        <Button
          variant="link"
          size="xs"
          class="file-change-toggle"
          aria-expanded={isWhole()}
          onClick={() => setWhole(!isWhole())}
        >
          {t(isWhole() ? 'prompt.approval.hideFull' : 'prompt.approval.showFull')}
        </Button>
      </Show>
    </li>
  );
};

/** What an agent changes, or wants to change, file by file. */
export const FileChanges = (props: { changes: readonly FileChange[] }) => {
  const { t } = useText();
  return (
    <ul class="file-changes" aria-label={t('prompt.approval.files')}>
      <For each={props.changes}>{(change, index) => <Change change={change} isOpen={index() < OPEN_AT_FIRST} />}</For>
    </ul>
  );
};
