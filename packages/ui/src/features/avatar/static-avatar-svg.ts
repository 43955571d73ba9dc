import type { AvatarHue } from '@tevu/contracts/agents';
import { documentColorScheme } from '../../document-color-scheme.ts';
import { spriteColors } from './sprite-colors.ts';
import { pixelSpriteFigure } from './sprite-figure.ts';
import { spriteShapes } from './sprite-shapes.ts';

const shape = (name: string, attributes: Record<string, string>): SVGElement => {
  const element = document.createElementNS('http://www.w3.org/2000/svg', name);
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value);
  return element;
};

/** A still face that needs no stylesheet, for places that take a plain element: mentions in a text field, a canvas. */
export const createStaticAvatarSvg = (seed: string, hue: AvatarHue | null): SVGElement => {
  const figure = pixelSpriteFigure(seed);
  const shapes = spriteShapes(figure.cells, figure.offset);
  const { body, circle } = spriteColors(seed, hue)[documentColorScheme()];
  const face = shape('svg', { viewBox: '0 0 48 48', width: '48', height: '48', 'aria-hidden': 'true', focusable: 'false' });
  const group = shape('g', { transform: shapes.transform, 'shape-rendering': 'crispEdges' });
  group.append(shape('path', { d: shapes.body, fill: body }), shape('path', { d: shapes.eyes('open'), fill: circle }));
  face.append(shape('circle', { cx: '24', cy: '24', r: '24', fill: circle }), group);
  return face;
};
