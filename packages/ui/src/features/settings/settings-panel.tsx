import { createUniqueId, type JSX, onCleanup, type ParentProps, Show } from 'solid-js';
import { cx } from '../../cx.ts';
import { Field } from '../../field.tsx';
import { ArrowLeftIcon, ChevronRightIcon, XIcon } from '../../icon.tsx';
import { IconButton } from '../../icon-button.tsx';
import { PanelResizer } from '../../panel-resizer.tsx';
import { createScrollFades } from '../../scroll-fades.ts';
import { useText } from '../../text.tsx';
import './settings-panel.css';

const LEAST_WIDTH = 360;

interface SettingsPanelProps extends ParentProps {
  readonly id: string;
  readonly label: string;
  /** In pixels. */
  readonly width: number;
  readonly maxWidth: number;
  readonly onResize: (width: number) => void;
  readonly onResizeEnd: (width: number) => void;
  /** It is on its way out, and takes neither focus nor clicks. */
  readonly leaving?: boolean | undefined;
}

/** A panel at the right edge with settings of what stands beside it. */
export const SettingsPanel = (props: SettingsPanelProps) => {
  const { t } = useText();
  return (
    <aside
      id={props.id}
      class="settings-panel"
      aria-label={props.label}
      style={{ width: `${props.width}px` }}
      data-leaving={props.leaving ? '' : undefined}
      inert={props.leaving === true}
    >
      <PanelResizer
        class="right-panel-resizer"
        label={t('settings.panel.resize')}
        controls={props.id}
        direction="right"
        value={props.width}
        defaultValue={LEAST_WIDTH}
        min={LEAST_WIDTH}
        max={props.maxWidth}
        onResize={props.onResize}
        onResizeEnd={props.onResizeEnd}
      />
      {props.children}
    </aside>
  );
};

interface SettingsPanelHeaderProps {
  readonly title: JSX.Element;
  readonly onBack?: (() => void) | undefined;
  readonly backLabel?: string | undefined;
  /** Absent where something around the panel closes it. */
  readonly onClose?: (() => void) | undefined;
  readonly closeLabel?: string | undefined;
  readonly closeButtonRef?: ((button: HTMLElement) => void) | undefined;
  /** The first page of a pane. */
  readonly paneRoot?: boolean | undefined;
}

/** The title stands in the middle, whatever stands beside it. */
export const SettingsPanelHeader = (props: SettingsPanelHeaderProps) => {
  const { t } = useText();
  return (
    <header class={cx('settings-panel-header', props.paneRoot && 'side-panel-pane-header')}>
      <Show when={props.onBack} fallback={<span />}>
        {(back) => (
          <IconButton
            class="settings-panel-nav-button"
            label={props.backLabel ?? t('common.back')}
            data-sound-tap="navigate"
            onClick={() => back()()}
          >
            <ArrowLeftIcon />
          </IconButton>
        )}
      </Show>
      <h3 class="settings-panel-title">{props.title}</h3>
      <Show when={props.onClose} fallback={<span />}>
        {(close) => (
          <IconButton
            ref={props.closeButtonRef}
            class="settings-panel-nav-button side-panel-pane-close"
            label={props.closeLabel ?? t('common.close')}
            data-sound-tap="close"
            onClick={() => close()()}
          >
            <XIcon />
          </IconButton>
        )}
      </Show>
    </header>
  );
};

export const SettingsPanelContent = (props: ParentProps) => {
  const fades = createScrollFades();
  onCleanup(fades.stop);
  return (
    <div class="settings-panel-content" ref={fades.bind} classList={fades.classes()} onScroll={fades.measure}>
      <div class="settings-panel-words" ref={fades.watch}>
        {props.children}
      </div>
    </div>
  );
};

interface SettingsFieldProps extends ParentProps {
  readonly label: JSX.Element;
  readonly class?: string | undefined;
}

/** A control under its name. */
export const SettingsField = (props: SettingsFieldProps) => (
  <Field label={props.label} class={cx('settings-field', props.class)}>
    {props.children}
  </Field>
);

interface SettingsLinkGroupProps extends ParentProps {
  readonly title?: JSX.Element;
  readonly inset?: boolean | undefined;
  readonly class?: string | undefined;
}

/** Rows that lead to pages of their own. */
export const SettingsLinkGroup = (props: SettingsLinkGroupProps) => {
  const id = createUniqueId();
  const rows = () => (
    <div class={cx('settings-link-group', props.inset && 'settings-link-group-inset', props.class)}>{props.children}</div>
  );
  return (
    <Show when={props.title} fallback={rows()}>
      <section class="settings-link-section" aria-labelledby={id}>
        <h4 id={id} class="settings-link-group-title">
          {props.title}
        </h4>
        {rows()}
      </section>
    </Show>
  );
};

interface SettingsLinkRowProps {
  readonly label: JSX.Element;
  /** How it stands now. */
  readonly value?: JSX.Element;
  readonly icon?: JSX.Element;
  /** Gets the row, which takes the focus when the page closes. */
  readonly onClick: (row: HTMLElement) => void;
  readonly ref?: ((row: HTMLElement) => void) | undefined;
}

export const SettingsLinkRow = (props: SettingsLinkRowProps) => (
  <button
    type="button"
    ref={(row) => props.ref?.(row)}
    class="settings-link"
    data-sound-tap="navigate"
    onClick={({ currentTarget }) => props.onClick(currentTarget)}
  >
    {props.icon}
    <span class="settings-link-label">{props.label}</span>
    <span class="settings-link-value">{props.value}</span>
    <ChevronRightIcon />
  </button>
);
