import { type ComponentProps, createUniqueId, type JSX, Show, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import './settings-section.css';

export interface SettingsSectionProps extends Omit<ComponentProps<'section'>, 'title'> {
  title: JSX.Element;
  description?: JSX.Element;
  /** Buttons at the end of the header. */
  actions?: JSX.Element;
}

/** Settings that belong together, under their name. */
export const SettingsSection = (props: SettingsSectionProps) => {
  const [own, rest] = splitProps(props, ['title', 'description', 'actions', 'class', 'children']);
  const heading = `settings-section-${createUniqueId()}`;
  return (
    <section class={cx('tevu-settings-section', own.class)} aria-labelledby={heading} {...rest}>
      <div class="tevu-settings-section-header">
        <div class="tevu-settings-section-copy">
          <h3 id={heading} class="tevu-settings-section-heading">
            {own.title}
          </h3>
          <Show when={own.description}>
            <p class="tevu-settings-section-description">{own.description}</p>
          </Show>
        </div>
        <Show when={own.actions}>
          <div class="tevu-settings-section-actions">{own.actions}</div>
        </Show>
      </div>
      {own.children}
    </section>
  );
};
