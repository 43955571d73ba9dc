import type { ColorScheme } from '../../../document-color-scheme.ts';
import type { DiagramAnswer, DiagramRequest } from './diagram-worker.ts';

export type DiagramState =
  | { readonly kind: 'drawing' }
  | { readonly kind: 'ready'; readonly picture: string; readonly width: number; readonly height: number }
  /** The source is no diagram. */
  | { readonly kind: 'invalid'; readonly problem: string }
  /** The renderer could not be loaded, or took too long. */
  | { readonly kind: 'unavailable' };

const DIAGRAM_CACHE_LIMIT = 50;
const patience = 15_000;

const cache = new Map<string, Promise<DiagramState>>();
let worker: Worker | undefined;
let drawings = 0;
/** One drawing after the other, so that one without end is known. */
let previous: Promise<unknown> = Promise.resolve();

/** What the renderer derives its theme from. */
const colorTokens: Readonly<Record<string, string>> = {
  background: '--tevu-bg-sheet-inset',
  mainBkg: '--tevu-bg-surface-raised',
  primaryColor: '--tevu-bg-surface-raised',
  primaryBorderColor: '--tevu-text-dim',
  primaryTextColor: '--tevu-text-primary',
  secondaryColor: '--tevu-bg-surface',
  tertiaryColor: '--tevu-bg-surface',
  lineColor: '--tevu-text-dim',
  textColor: '--tevu-text-readable',
  edgeLabelBackground: '--tevu-bg-sheet-inset',
  noteBkgColor: '--tevu-bg-surface',
  noteTextColor: '--tevu-text-readable',
};
const currentColors = (): Readonly<Record<string, string>> => {
  const style = getComputedStyle(document.documentElement);
  return Object.fromEntries(Object.entries(colorTokens).map(([name, token]) => [name, style.getPropertyValue(token).trim()]));
};

const draw = (source: string): Promise<DiagramState> =>
  new Promise((settle) => {
    worker ??= new Worker(new URL('./diagram-worker.ts', import.meta.url), { type: 'module' });
    const drawer = worker;
    drawings += 1;
    const request: DiagramRequest = { id: drawings, source, colors: currentColors() };
    const finish = (state: DiagramState): void => {
      clearTimeout(timer);
      drawer.removeEventListener('message', answered);
      drawer.removeEventListener('error', failed);
      if (state.kind === 'unavailable') {
        drawer.terminate();
        worker = undefined;
      }
      settle(state);
    };
    const answered = ({ data }: MessageEvent<DiagramAnswer>): void =>
      finish('problem' in data ? { kind: 'invalid', problem: data.problem } : { ...data, kind: 'ready' });
    const failed = (): void => finish({ kind: 'unavailable' });
    const timer = setTimeout(failed, patience);
    drawer.addEventListener('message', answered);
    drawer.addEventListener('error', failed);
    drawer.postMessage(request);
  });

/** The picture of a diagram in the colours of a scheme. Never fails; what was unavailable is tried again the next time. */
export const drawDiagram = (source: string, scheme: ColorScheme): Promise<DiagramState> => {
  const key = `${scheme}\n${source}`;
  const known = cache.get(key);
  if (known) return known;
  const drawing = previous.then(async () => {
    const state = await draw(source);
    if (state.kind === 'unavailable') cache.delete(key);
    return state;
  });
  previous = drawing;
  if (cache.size >= DIAGRAM_CACHE_LIMIT) cache.delete(cache.keys().next().value ?? '');
  cache.set(key, drawing);
  return drawing;
};
