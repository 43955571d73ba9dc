import type { ConversationSubagentStep, TraceAction } from '@tevu/contracts/turn-records';
import {
  BookOpenIcon,
  BrainIcon,
  CodeIcon,
  FileIcon,
  GlobeIcon,
  MessageCircleIcon,
  PencilIcon,
  PuzzleIcon,
  SearchIcon,
} from '@tevu/ui/icon.tsx';
import { Dynamic } from 'solid-js/web';

export type StepGlyphKind = TraceAction | ConversationSubagentStep['kind'] | 'memory';

const glyphs = {
  thinking: BrainIcon,
  search: SearchIcon,
  read: FileIcon,
  web: GlobeIcon,
  edit: PencilIcon,
  command: CodeIcon,
  text: MessageCircleIcon,
  message: MessageCircleIcon,
  tool: PuzzleIcon,
  memory: BookOpenIcon,
} satisfies Record<StepGlyphKind, typeof BrainIcon>;

/** What kind of work a step was. */
export const StepGlyph = (props: { kind: StepGlyphKind }) => <Dynamic component={glyphs[props.kind]} size="sm" />;
