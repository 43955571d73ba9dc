/** Graphs of steps that a person draws on a canvas, and their runs. Host and editor follow the same rules for loops. */
import {
  anyText,
  boolean,
  count,
  either,
  filled,
  finite,
  identifier,
  list,
  literal,
  mapOf,
  nullable,
  oneOf,
  optional,
  type Predicate,
  position,
  type Rule,
  record,
  type TypeOf,
  text,
  visible,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { routineSchedule } from './routines.ts';
import { isOneOf } from './runtime-values.ts';

export const WORKFLOW_STEP_KINDS = [
  'trigger',
  'prompt',
  'asset',
  'agent',
  'llm',
  'image',
  'condition',
  'approval',
  'output',
] as const;
export type WorkflowStepKind = (typeof WORKFLOW_STEP_KINDS)[number];
/** The kinds that take part in runs, then those that only explain the canvas. */
export const WORKFLOW_NODE_KINDS = [...WORKFLOW_STEP_KINDS, 'note', 'text', 'shape'] as const;
export type WorkflowNodeKind = (typeof WORKFLOW_NODE_KINDS)[number];
export const isWorkflowStepKind = (kind: string): kind is WorkflowStepKind => isOneOf(kind, WORKFLOW_STEP_KINDS);

export const WORKFLOW_PORT_TYPES = ['text', 'image', 'file'] as const;
export type WorkflowPortType = (typeof WORKFLOW_PORT_TYPES)[number];
interface Ports {
  readonly in: readonly WorkflowPortType[];
  readonly out: readonly WorkflowPortType[];
}
const gives: Ports = { in: [], out: ['text'] };
const passesOn: Ports = { in: ['text'], out: ['text'] };
const isolated: Ports = { in: [], out: [] };
/** An output gives nothing, so no ring of outputs runs for ever. No host runs assets and images yet: nothing joins them. */
export const WORKFLOW_PORTS: Readonly<Record<WorkflowStepKind, Ports>> = {
  trigger: gives,
  prompt: gives,
  asset: isolated,
  agent: passesOn,
  llm: passesOn,
  image: isolated,
  condition: passesOn,
  approval: passesOn,
  output: { in: ['text'], out: [] },
};

/** The answers of a condition. */
export const WORKFLOW_BRANCHES = ['yes', 'no'] as const;
export type WorkflowBranch = (typeof WORKFLOW_BRANCHES)[number];
/** In canvas units. */
export const WORKFLOW_CANVAS_LIMITS = { strokeWidth: 1000, fieldName: 64 } as const;

const point = record({ x: finite, y: finite });
export interface CanvasPoint extends TypeOf<typeof point> {}
const size = record({ width: optional(finite), height: optional(finite), font: optional(finite) });

const fieldValue = either(text(INPUT_LIMITS.workflowNodeText), finite, boolean, literal(null));
const node = record({
  id: identifier,
  kind: oneOf(WORKFLOW_NODE_KINDS),
  at: point,
  size: optional(size),
  locked: optional(boolean),
  /** The settings of the node by name. */
  fields: mapOf(fieldValue, INPUT_LIMITS.workflowNodeFields, filled(WORKFLOW_CANVAS_LIMITS.fieldName)),
  schedule: optional(routineSchedule),
});
export interface WorkflowNode extends TypeOf<typeof node> {}
export const workflowNode: Rule<WorkflowNode> = where<WorkflowNode>(
  node,
  ({ kind, schedule }) => kind === 'trigger' || schedule === undefined,
);
export const isWorkflowNode: Predicate<WorkflowNode> = workflowNode.is;

const edge = record({
  id: identifier,
  from: identifier,
  to: identifier,
  type: oneOf(WORKFLOW_PORT_TYPES),
  branch: optional(oneOf(WORKFLOW_BRANCHES)),
});
export interface WorkflowEdge extends TypeOf<typeof edge> {}
export const isWorkflowEdge: Predicate<WorkflowEdge> = edge.is;

const stroke = record({
  id: identifier,
  brush: identifier,
  color: identifier,
  width: where(finite, (width) => width > 0 && width <= WORKFLOW_CANVAS_LIMITS.strokeWidth),
  points: list<CanvasPoint>(point, INPUT_LIMITS.workflowStrokePoints),
});
export interface WorkflowStroke extends TypeOf<typeof stroke> {}
export const isStroke: Predicate<WorkflowStroke> = stroke.is;

const byId = { distinct: ({ id }: { id: string }) => id };
const graph = record({
  /** In stacking order, which also decides where loops begin. */
  nodes: list(workflowNode, INPUT_LIMITS.workflowNodes, byId),
  edges: list<WorkflowEdge>(edge, INPUT_LIMITS.workflowEdges, byId),
  strokes: list<WorkflowStroke>(stroke, INPUT_LIMITS.workflowStrokes, byId),
});
export interface WorkflowGraph extends TypeOf<typeof graph> {}
const joinsOwnNodes = ({ nodes, edges }: WorkflowGraph): boolean => {
  const ids = new Set(nodes.map(({ id }) => id));
  return edges.every(({ from, to }) => ids.has(from) && ids.has(to));
};
export const workflowGraph: Rule<WorkflowGraph> = where<WorkflowGraph>(graph, joinsOwnNodes);
export const isWorkflowGraph: Predicate<WorkflowGraph> = workflowGraph.is;

type Joined = Pick<WorkflowEdge, 'id' | 'from' | 'to'>;

/**
 * The ids of the edges that close a loop; without them the graph has no cycle. The walk goes depth first, from the nodes
 * that no edge enters and then from the others, in the order of the lists.
 */
export const workflowLoopEdges = (nodes: readonly { id: string }[], edges: readonly Joined[]): Set<string> => {
  const leaving = Map.groupBy(edges, ({ from }) => from);
  const entered = new Set(edges.map(({ to }) => to));
  const starts = [...nodes.filter(({ id }) => !entered.has(id)), ...nodes.filter(({ id }) => entered.has(id))];
  const loops = new Set<string>();
  const open = new Set<string>();
  const finished = new Set<string>();
  for (const start of starts) {
    if (finished.has(start.id)) continue;
    const path = [{ id: start.id, next: 0 }];
    open.add(start.id);
    for (let top = path.at(-1); top; top = path.at(-1)) {
      const way = leaving.get(top.id)?.[top.next];
      top.next += 1;
      if (!way) {
        path.pop();
        open.delete(top.id);
        finished.add(top.id);
      } else if (open.has(way.to)) loops.add(way.id);
      else if (!finished.has(way.to)) {
        open.add(way.to);
        path.push({ id: way.to, next: 0 });
      }
    }
  }
  return loops;
};

export type WorkflowEdgeProblem = 'annotation' | 'port' | 'condition-branch' | 'branch';

/** Why a run could not follow the edge. */
export const workflowEdgeProblem = (
  from: Pick<WorkflowNode, 'kind'>,
  to: Pick<WorkflowNode, 'kind'>,
  { type, branch }: Pick<WorkflowEdge, 'type' | 'branch'>,
): WorkflowEdgeProblem | null => {
  if (!isWorkflowStepKind(from.kind) || !isWorkflowStepKind(to.kind)) return 'annotation';
  if (!WORKFLOW_PORTS[from.kind].out.includes(type) || !WORKFLOW_PORTS[to.kind].in.includes(type)) return 'port';
  if (from.kind === 'condition') return branch === undefined ? 'condition-branch' : null;
  return branch === undefined ? null : 'branch';
};

export interface WorkflowGraphProblem {
  problem: WorkflowEdgeProblem | 'duplicate';
  edge: WorkflowEdge;
}
/** The first edge that keeps the graph from running. */
export const workflowGraphProblemAt = ({ nodes, edges }: Pick<WorkflowGraph, 'nodes' | 'edges'>): WorkflowGraphProblem | null => {
  const byNodeId = new Map(nodes.map((found) => [found.id, found]));
  const seen = new Set<string>();
  for (const found of edges) {
    const from = byNodeId.get(found.from);
    const to = byNodeId.get(found.to);
    const problem = from && to ? workflowEdgeProblem(from, to, found) : 'port';
    if (problem) return { problem, edge: found };
    const key = JSON.stringify([found.from, found.to, found.type, found.branch ?? '']);
    if (seen.has(key)) return { problem: 'duplicate', edge: found };
    seen.add(key);
  }
  return null;
};

export const WORKFLOW_RUN_SOURCES = ['manual', 'schedule', 'webhook'] as const;
export const WORKFLOW_RUN_STATUSES = ['running', 'approval', 'stopping', 'stopped', 'failed', 'done'] as const;
export type WorkflowRunStatus = (typeof WORKFLOW_RUN_STATUSES)[number];
export const WORKFLOW_STEP_STATUSES = ['running', 'approval', 'done', 'skipped', 'failed', 'stopped'] as const;
export type WorkflowStepStatus = (typeof WORKFLOW_STEP_STATUSES)[number];

const summary = record({
  id: identifier,
  title: visible(INPUT_LIMITS.workflowTitle),
  steps: count,
  updatedAt: anyText,
  lastRun: nullable(record({ status: oneOf(WORKFLOW_RUN_STATUSES), at: anyText })),
});
export interface WorkflowSummary extends TypeOf<typeof summary> {}
export const workflowSummary: Rule<WorkflowSummary> = summary;
export const isWorkflowSummary: Predicate<WorkflowSummary> = summary.is;

const run = record({
  id: identifier,
  workflowId: identifier,
  /** Counts the runs of its workflow. */
  number: position,
  triggerNodeId: nullable(identifier),
  source: oneOf(WORKFLOW_RUN_SOURCES),
  status: oneOf(WORKFLOW_RUN_STATUSES),
  error: nullable(anyText),
  startedAt: anyText,
  endedAt: nullable(anyText),
});
export interface WorkflowRun extends TypeOf<typeof run> {}
export const workflowRun: Rule<WorkflowRun> = run;
export const isWorkflowRun: Predicate<WorkflowRun> = run.is;

const step = record({
  id: identifier,
  workflowId: identifier,
  /** Null for a step that was run alone. */
  runId: nullable(identifier),
  nodeId: identifier,
  attempt: position,
  agentId: nullable(identifier),
  status: oneOf(WORKFLOW_STEP_STATUSES),
  output: nullable(anyText),
  branch: nullable(oneOf(WORKFLOW_BRANCHES)),
  error: nullable(anyText),
  startedAt: nullable(anyText),
  endedAt: nullable(anyText),
});
export interface WorkflowStep extends TypeOf<typeof step> {}
export const workflowStep: Rule<WorkflowStep> = step;
export const isWorkflowStep: Predicate<WorkflowStep> = step.is;
