import { randomUUID } from 'node:crypto';
import { type TurnScript, type TurnStep, words } from './scripted-turns.ts';

/** What a conversation holds, whichever API it came through. */
type Entry = { readonly said: string } | 'answer' | 'result' | 'call';
/** One part of a model's answer. */
type Piece = { readonly text: string } | { readonly thought: string } | { readonly tool: string; readonly input: object };

interface Block {
  readonly type: string;
  readonly text?: string;
}
interface Message {
  readonly role: string;
  readonly content?: string | readonly Block[] | null;
  readonly tool_calls?: readonly unknown[];
}
export interface ModelCall {
  readonly model: string;
  readonly stream?: boolean;
  readonly messages: readonly Message[];
  readonly tools?: readonly { readonly name?: string; readonly function?: { readonly name: string } }[];
}
type Send = (data: object, event?: string) => void;

const blocksOf = ({ content }: Message): readonly Block[] =>
  typeof content === 'string' ? [{ type: 'text', text: content }] : (content ?? []);

const entriesOf = (message: Message): readonly Entry[] => {
  const blocks = blocksOf(message);
  if (message.role === 'tool') return ['result'];
  if (message.role === 'assistant') {
    return [message.tool_calls?.length || blocks.some(({ type }) => type === 'tool_use') ? 'call' : 'answer'];
  }
  if (message.role !== 'user') return [];
  return blocks.flatMap(({ type, text }): Entry[] => {
    if (type === 'tool_result') return ['result'];
    return text === undefined ? [] : [{ said: text }];
  });
};

/** The shell tools of the programs, each with what it takes. */
const SHELLS: Readonly<Record<string, (command: string) => object>> = {
  Bash: (command) => ({ command, description: 'Runs a command' }),
  bash: (command) => ({ command, description: 'Runs a command' }),
  run_commands: (command) => ({ commands: [command] }),
  run_terminal_command: (command) => ({ command, description: 'Runs a command' }),
};

const pieceOf = (step: TurnStep, tools: readonly string[]): Piece | null => {
  if ('say' in step) return { text: step.say };
  if ('think' in step) return { thought: step.think };
  if ('run' in step) {
    const tool = Object.keys(SHELLS).find((name) => tools.includes(name));
    return tool === undefined ? { text: 'There is no shell.' } : { tool, input: SHELLS[tool]!(step.run) };
  }
  if ('call' in step) {
    const tool = tools.find((name) => name.endsWith(step.call));
    if (tool !== undefined) return { tool, input: step.with ?? {} };
    // This program reaches the tools of others through one of its own.
    if (tools.includes('use_tool')) {
      return { tool: 'use_tool', input: { tool_name: `tevu__${step.call}`, tool_input: step.with ?? {} } };
    }
    return { text: `There is no ${step.call} among ${tools.join(', ')}.` };
  }
  return null;
};

/**
 * What is due now: the steps behind as many tools as have answered since the person's message. Programs put texts of their own
 * around that message, so the newest text for which there is a script counts.
 */
const dueSteps = (turns: readonly TurnScript[], { messages }: ModelCall): readonly TurnStep[] => {
  const entries = messages.flatMap(entriesOf);
  const turn = entries.slice(entries.lastIndexOf('answer') + 1);
  const expects = (entry: Entry) =>
    typeof entry === 'object' && turns.some(({ when }) => when !== undefined && entry.said.includes(when));
  const asked = turn.findLastIndex(expects);
  const message = turn[asked];
  const script =
    typeof message === 'object' ? turns.find(({ when }) => when !== undefined && message.said.includes(when)) : undefined;
  const steps = script?.steps ?? [{ say: 'Nothing is planned.' }];
  const answered = turn.slice(asked).filter((entry) => entry === 'result').length;
  const ends = steps.flatMap((step, index) => ('run' in step || 'call' in step ? [index + 1] : []));
  return steps.slice(answered === 0 ? 0 : ends[answered - 1], ends[answered]);
};

const writeMessages = (model: string, pieces: readonly Piece[], send: Send): void => {
  const event = (type: string, data: object = {}) => send({ type, ...data }, type);
  const head = { id: `msg_${randomUUID()}`, type: 'message', role: 'assistant', model, content: [], stop_reason: null };
  event('message_start', { message: { ...head, usage: { input_tokens: 100, output_tokens: 1 } } });
  for (const [index, piece] of pieces.entries()) {
    const block = (begun: object, deltas: readonly object[]) => {
      event('content_block_start', { index, content_block: begun });
      for (const delta of deltas) event('content_block_delta', { index, delta });
      event('content_block_stop', { index });
    };
    if ('text' in piece) {
      const deltas = words(piece.text).map((text) => ({ type: 'text_delta', text }));
      block({ type: 'text', text: '' }, deltas);
    } else if ('thought' in piece) {
      const signature = { type: 'signature_delta', signature: 'c2NyaXB0ZWQ=' };
      block({ type: 'thinking', thinking: '', signature: '' }, [{ type: 'thinking_delta', thinking: piece.thought }, signature]);
    } else {
      const input = { type: 'input_json_delta', partial_json: JSON.stringify(piece.input) };
      block({ type: 'tool_use', id: `toolu_${randomUUID()}`, name: piece.tool, input: {} }, [input]);
    }
  }
  const stopReason = pieces.some((piece) => 'tool' in piece) ? 'tool_use' : 'end_turn';
  event('message_delta', { delta: { stop_reason: stopReason, stop_sequence: null }, usage: { output_tokens: 50 } });
  event('message_stop');
};

const writeCompletion = (model: string, pieces: readonly Piece[], send: Send): void => {
  const id = randomUUID();
  const chunk = (delta: object, finish: string | null = null, more: object = {}) =>
    send({
      id,
      object: 'chat.completion.chunk',
      created: 1,
      model,
      choices: [{ index: 0, delta, finish_reason: finish }],
      ...more,
    });
  for (const piece of pieces) {
    if ('text' in piece) for (const content of words(piece.text)) chunk({ role: 'assistant', content });
    else if ('thought' in piece) chunk({ role: 'assistant', reasoning_content: piece.thought });
    else {
      const call = { name: piece.tool, arguments: JSON.stringify(piece.input) };
      chunk({ role: 'assistant', tool_calls: [{ index: 0, id: `call_${randomUUID()}`, type: 'function', function: call }] });
    }
  }
  const usage = { prompt_tokens: 100, completion_tokens: 50, total_tokens: 150 };
  chunk({}, pieces.some((piece) => 'tool' in piece) ? 'tool_calls' : 'stop', { usage });
};

const WRITERS = { '/messages': writeMessages, '/chat/completions': writeCompletion } as const;
export type ModelApi = keyof typeof WRITERS;
export const modelApiOf = (path: string): ModelApi | null =>
  (Object.keys(WRITERS) as ModelApi[]).find((ending) => path.endsWith(ending)) ?? null;

/** Streams what a script has for this call. Answers false when nothing more is to come. */
export const answerCall = (api: ModelApi, turns: readonly TurnScript[], call: ModelCall, send: Send): boolean => {
  const tools = (call.tools ?? []).map((tool) => tool.function?.name ?? tool.name ?? '');
  // Without tools it is only about a title.
  const steps = tools.length === 0 ? [{ say: 'A title' }] : dueSteps(turns, call);
  if (steps.some((step) => 'stall' in step)) return false;
  const pieces = steps.flatMap((step) => pieceOf(step, tools) ?? []);
  WRITERS[api](call.model, pieces, send);
  return true;
};
