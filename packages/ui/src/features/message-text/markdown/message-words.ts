import type { BlockNode } from './message-nodes.ts';
import { parseMessage, plainText } from './parse.ts';

/** Longer messages take too long for a list that changes with every key. */
const LONGEST = 20_000;

const blockWords = (block: BlockNode): string => {
  switch (block.type) {
    case 'paragraph':
    case 'heading':
      return plainText(block.children);
    case 'quote':
      return block.children.map(blockWords).join(' ');
    case 'list':
      return block.items.flatMap(({ children }) => children.map(blockWords)).join(' ');
    case 'table':
      return [block.head, ...block.rows.map(({ cells }) => cells)]
        .flat()
        .map((cell) => plainText(cell.children))
        .join(' ');
    case 'code':
      return block.code;
    case 'formula':
      return block.source;
    default:
      return '';
  }
};

/** What a message says, on one line and without its looks. */
export const messageWords = (text: string): string =>
  (text.length > LONGEST ? text : parseMessage(text, false).blocks.map(blockWords).join(' ')).replace(/\s+/g, ' ').trim();
