/** Every tool that the application offers to agents: its name, what a model reads about it, and its arguments. */
import * as z from 'zod';
import { agentTools } from './agents.ts';
import { browserTools } from './browser.ts';
import { compact } from './compact-schema.ts';
import { discoveryTools } from './discovery.ts';
import { knowledgeTools } from './knowledge.ts';
import { outsideTools } from './outside.ts';
import { questionTools } from './questions.ts';
import { routineTools } from './routines.ts';
import { teamworkTools } from './teamwork.ts';
import type { ToolDefinition } from './tool-definition.ts';

const tevuTools = {
  ...discoveryTools,
  ...questionTools,
  ...teamworkTools,
  ...knowledgeTools,
  ...routineTools,
  ...agentTools,
  ...outsideTools,
};
export type TevuTools = typeof tevuTools;
export type ToolInput<Name extends keyof TevuTools> = z.output<TevuTools[Name]['input']>;

export interface CatalogTool extends ToolDefinition {
  /** The namespace, a full stop and the tool. */
  readonly name: string;
  readonly namespace: 'tevu' | 'tevu_browser';
  readonly tool: string;
  readonly inputSchema: Readonly<Record<string, unknown>>;
}

class Entry implements CatalogTool {
  readonly name: string;
  readonly description: string;
  readonly input: z.ZodType;
  readonly namespace: CatalogTool['namespace'];
  readonly tool: string;
  #inputSchema: CatalogTool['inputSchema'] | undefined;

  constructor(namespace: CatalogTool['namespace'], tool: string, { description, input }: ToolDefinition) {
    this.name = `${namespace}.${tool}`;
    this.namespace = namespace;
    this.tool = tool;
    this.description = description;
    this.input = input;
  }

  /** Made when a model asks for it: most are never read. */
  get inputSchema(): CatalogTool['inputSchema'] {
    this.#inputSchema ??= compact(z.toJSONSchema(this.input, { io: 'input' })) as CatalogTool['inputSchema'];
    return this.#inputSchema;
  }
}

const entries = (namespace: CatalogTool['namespace'], tools: Readonly<Record<string, ToolDefinition>>): CatalogTool[] =>
  Object.entries(tools).map(([tool, definition]) => new Entry(namespace, tool, definition));

export const BUILTIN_TOOL_CATALOG: readonly CatalogTool[] = [
  ...entries('tevu', tevuTools),
  ...entries('tevu_browser', browserTools),
];
