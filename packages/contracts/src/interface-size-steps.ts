/** The keys that make everything in the application's pages larger and smaller. */
import { type Decoder, decoder, oneOf } from './decoder-kit.ts';

const STEPS = ['larger', 'smaller', 'default'] as const;
export type InterfaceSizeStep = (typeof STEPS)[number];
export const decodeInterfaceSizeStep: Decoder<InterfaceSizeStep> = decoder(oneOf(STEPS), 'Invalid interface size step.');

export interface KeyPress {
  readonly type: string;
  readonly key: string;
  readonly alt: boolean;
  readonly meta: boolean;
  readonly control: boolean;
}

const SHORTCUTS = new Map<string, InterfaceSizeStep>([
  ['=', 'larger'],
  ['+', 'larger'],
  ['-', 'smaller'],
  ['0', 'default'],
]);

/** Read from the keys themselves: a menu item has one accelerator, and "+" needs Shift on many keyboards. */
export const interfaceSizeShortcut = ({ type, key, alt, meta, control }: KeyPress, isMac: boolean): InterfaceSizeStep | null => {
  const held = isMac ? meta && !control : control && !meta;
  return type.toLowerCase() === 'keydown' && held && !alt ? (SHORTCUTS.get(key) ?? null) : null;
};
