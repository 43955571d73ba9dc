import type { JSX } from 'solid-js';

/** One subject of a page: a heading and what stands under it. */
export const Specimen = (props: { title: string; wide?: boolean; children: JSX.Element }) => (
  <section class="gallery-specimen" data-wide={props.wide ? '' : undefined}>
    <h2>{props.title}</h2>
    {props.children}
  </section>
);

/** Parts side by side, which wrap when the sheet is narrow. */
export const Row = (props: { label?: string; children: JSX.Element }) => (
  <div class="gallery-row">
    {props.label && <span class="gallery-label">{props.label}</span>}
    {props.children}
  </div>
);

/** Parts one below the other, each as wide as the column. */
export const Stack = (props: { children: JSX.Element }) => <div class="gallery-stack">{props.children}</div>;

/** Texts that a translation may grow to. */
export const long = {
  german: 'Benachrichtigungseinstellungen für Arbeitsbereiche zurücksetzen',
  russian: 'Восстановить настройки уведомлений рабочего пространства',
};
