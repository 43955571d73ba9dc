/**
 * Draws diagrams beside the page. The renderer needs no document: it turns text into the text of a picture, so nothing in a
 * diagram can run or load anything, and a diagram without end holds up nobody.
 */
import interFont from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?url';
import type { InitializeConfig, Mermaid } from 'mermaid';
import 'mermaid/dist/mermaid.min.js';

export interface DiagramRequest {
  readonly id: number;
  readonly source: string;
  readonly colors: Readonly<Record<string, string>>;
}

export type DiagramAnswer =
  | { readonly id: number; readonly picture: string; readonly width: number; readonly height: number }
  | { readonly id: number; readonly problem: string };

declare const mermaid: Mermaid;
declare const fonts: FontFaceSet;

const family = 'Inter';

/** Pictures see no fonts of the page, so each diagram brings its own. */
const loadFont = async (): Promise<string> => {
  try {
    const bytes = new Uint8Array(await (await fetch(interFont)).arrayBuffer());
    const face = new FontFace(family, bytes, { weight: '100 900' });
    fonts.add(await face.load());
    return `<style>@font-face{font-family:${family};font-weight:100 900;src:url(data:font/woff2;base64,${bytes.toBase64()})}</style>`;
  } catch {
    return '';
  }
};
const font = loadFont();

const options = (colors: DiagramRequest['colors']): InitializeConfig => ({
  securityLevel: 'strict',
  theme: 'base',
  themeVariables: colors,
  fontFamily: `${family}, system-ui, sans-serif`,
  fontSize: 14,
  output: { cssVariables: false },
});

/** A picture has the size that its root names; the renderer leaves that to the page. */
export const sized = (svg: string, width: number, height: number): string =>
  svg.replace(/^<svg[^>]*>/, (root) =>
    root
      .replace(/ (?:width|height)="[^"]*"/g, '')
      .replace('<svg', `<svg width="${Math.ceil(width)}" height="${Math.ceil(height)}"`),
  );

const draw = async ({ id, source, colors }: DiagramRequest): Promise<DiagramAnswer> => {
  const fontStyle = await font;
  try {
    mermaid.initialize(options(colors));
    const { svg, width, height } = await mermaid.render(`diagram-${id}`, source);
    const picture = sized(svg, width, height).replace(/^<svg[^>]*>/, (root) => root + fontStyle);
    return { id, picture: `data:image/svg+xml;charset=utf-8,${encodeURIComponent(picture)}`, width, height };
  } catch (error) {
    return { id, problem: error instanceof Error ? error.message : String(error) };
  }
};

addEventListener('message', async ({ data }: MessageEvent<DiagramRequest>) => postMessage(await draw(data)));
