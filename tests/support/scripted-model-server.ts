import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { setTimeout as delay } from 'node:timers/promises';
import { answerCall, type ModelCall, modelApiOf } from './model-apis.ts';
import { stepsFor, type TurnScript, type TurnStep, words } from './scripted-turns.ts';

interface InputItem {
  readonly type: string;
  readonly role?: string;
  readonly content?: readonly { readonly text?: string }[];
  /** What a tool answered. */
  readonly output?: unknown;
}
export interface ModelRequest {
  readonly model: string;
  readonly input: readonly InputItem[];
}

const textOf = (item: InputItem | undefined): string => (item?.content ?? []).map(({ text = '' }) => text).join('\n');
/** A tool that takes long answers that it still runs. Null for any other answer. */
const runningCell = (item: InputItem | undefined): string | null =>
  /"Script running with cell ID (\w+)/.exec(JSON.stringify(item?.output ?? ''))?.[1] ?? null;
const isToolResult = (item: InputItem): boolean => item.type.endsWith('_call_output') && runningCell(item) === null;
/** A model answers once for every tool that it uses, so a step that uses one ends the answer. */
const usesTool = (step: TurnStep): boolean => 'run' in step || 'call' in step;

/** The steps of the answer that is due: those behind as many tools as have answered since the message. */
const dueSteps = (turns: readonly TurnScript[], input: readonly InputItem[]): readonly TurnStep[] => {
  const asked = input.findLastIndex(({ role }) => role === 'user');
  const answered = input.slice(asked).filter(isToolResult).length;
  const steps = stepsFor(turns, textOf(input[asked]));
  const ends = steps.flatMap((step, index) => (usesTool(step) ? [index + 1] : []));
  return steps.slice(answered === 0 ? 0 : ends[answered - 1], ends[answered]);
};

/**
 * A model that follows scripts, for real agent programs. On a free port of this computer it speaks the streamed Responses,
 * Messages and Chat Completions APIs.
 *
 *   await using model = await startModelServer([{ when: 'list', steps: [{ run: 'ls' }, { say: 'Done.' }] }]);
 *   await writeFile(join(codexHome, 'config.toml'), model.codexConfiguration);
 */
export const startModelServer = async (turns: readonly TurnScript[] = []): Promise<ScriptedModelServer> => {
  const server = new ScriptedModelServer(turns);
  await server.listen();
  return server;
};

export class ScriptedModelServer {
  /** May be changed while it runs. */
  turns: readonly TurnScript[];
  /** What came through the Responses API. */
  readonly requests: ModelRequest[] = [];
  /** What came through the others. */
  readonly calls: ModelCall[] = [];
  readonly #server: Server;

  constructor(turns: readonly TurnScript[]) {
    this.turns = turns;
    this.#server = createServer((request, response) => {
      this.#answer(request, response).catch(() => response.destroy());
    });
  }

  async listen(): Promise<void> {
    this.#server.listen(0, '127.0.0.1');
    await once(this.#server, 'listening');
  }

  get address(): string {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}/v1`;
  }

  /** `config.toml` for a `CODEX_HOME`, which also needs an `auth.json` with any `OPENAI_API_KEY`. */
  get codexConfiguration(): string {
    return `model = "gpt-6-luna"
model_provider = "scripted"

[model_providers.scripted]
name = "Scripted"
base_url = "${this.address}"
wire_api = "responses"
requires_openai_auth = true
`;
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = new URL(request.url ?? '/', this.address).pathname;
    if (modelApiOf(path)) return this.#answerCall(path, request, response);
    if (!path.endsWith('/responses')) return void response.writeHead(404).end('{}');
    const asked = (await json(request)) as ModelRequest;
    this.requests.push(asked);
    const cell = runningCell(asked.input.at(-1));
    const steps = cell === null ? dueSteps(this.turns, asked.input) : [{ wait: cell }];
    const failure = steps.find((step) => 'fail' in step);
    if (failure) return void response.writeHead(400).end(JSON.stringify({ error: { message: failure.fail } }));

    response.writeHead(200, { 'content-type': 'text/event-stream' });
    const send = (type: string, data: object) => response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`);
    const id = randomUUID();
    send('response.created', { response: { id } });
    for (const step of steps) {
      if ('stall' in step) return;
      await sendStep(step, send);
    }
    const usage = { input_tokens: 100, input_tokens_details: { cached_tokens: 40 }, output_tokens: 20, total_tokens: 120 };
    send('response.completed', { response: { id, usage } });
    response.end();
  }

  async #answerCall(path: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const call = (await json(request)) as ModelCall;
    this.calls.push(call);
    response.writeHead(200, { 'content-type': 'text/event-stream' });
    const isOver = answerCall(modelApiOf(path)!, this.turns, call, (data, event) => {
      response.write(`${event ? `event: ${event}\n` : ''}data: ${JSON.stringify(data)}\n\n`);
    });
    if (isOver) response.end('data: [DONE]\n\n');
  }

  async [Symbol.asyncDispose](): Promise<void> {
    this.#server.closeAllConnections();
    this.#server.close();
  }
}

const sendStep = async (
  step: TurnStep | { readonly wait: string },
  send: (type: string, data: object) => void,
): Promise<void> => {
  const finish = (item: object) => send('response.output_item.done', { output_index: 0, item });
  const call = (name: string, input: object) =>
    finish({ type: 'function_call', id: `fc_${randomUUID()}`, call_id: randomUUID(), name, arguments: JSON.stringify(input) });

  if ('say' in step) {
    const item = { type: 'message', id: `msg_${randomUUID()}`, role: 'assistant' };
    send('response.output_item.added', { output_index: 0, item: { ...item, content: [] } });
    for (const delta of words(step.say)) {
      if (step.everyMs) await delay(step.everyMs);
      send('response.output_text.delta', { item_id: item.id, output_index: 0, content_index: 0, delta });
    }
    finish({ ...item, content: [{ type: 'output_text', text: step.say }] });
  } else if ('think' in step) {
    finish({ type: 'reasoning', id: `rs_${randomUUID()}`, summary: [{ type: 'summary_text', text: step.think }], content: [] });
  } else if ('run' in step) {
    const permission = step.because && { sandbox_permissions: 'require_escalated', justification: step.because };
    call('exec_command', { cmd: step.run, ...permission });
  } else if ('wait' in step) call('wait', { cell_id: step.wait, yield_time_ms: 30_000 });
  else if ('call' in step) {
    // Tools of the application stand in the reach of a script, which is itself a tool.
    const input = `text(await tools.tevu__${step.call}(${JSON.stringify(step.with ?? {})}))`;
    finish({ type: 'custom_tool_call', id: `ctc_${randomUUID()}`, call_id: randomUUID(), name: 'exec', input });
  }
};
