import { type JSX, Show } from 'solid-js';
import { cx } from './cx.ts';
import { type QrMark, qrSvg } from './qr.ts';
import './qr-code.css';

export interface QrCodeProps {
  /** The text that a camera reads. */
  value: string;
  /** What it leads to, for screen readers. */
  label: string;
  /** The side in pixels. */
  size: number;
  /** What stands in the middle, and how large it is. */
  mark?: QrMark & { readonly content: JSX.Element };
  class?: string;
}

export const QrCode = (props: QrCodeProps) => (
  <div
    class={cx('tevu-qr', props.class)}
    role="img"
    aria-label={props.label}
    style={{ width: `${props.size}px`, height: `${props.size}px` }}
  >
    <div innerHTML={qrSvg(props.value, props.size, props.mark)} />
    <Show when={props.mark}>{(mark) => <div class="tevu-qr-mark">{mark().content}</div>}</Show>
  </div>
);
