import { createEffect, type JSX, on, onCleanup, Show } from 'solid-js';
import { Portal } from 'solid-js/web';
import { cx } from '../../cx.ts';
import { createScrollFades } from '../../scroll-fades.ts';
import './settings-dialog-shell.css';

/** Where a settings page has room: under its search, and beside it. */
export interface SettingsMounts {
  readonly nav: HTMLElement;
  readonly content: HTMLElement;
}

export interface SettingsDialogShellProps {
  readonly class?: string | undefined;
  /** Null while the page has no room for these settings. */
  readonly page: SettingsMounts | null;
  readonly open: boolean;
  readonly title: JSX.Element;
  readonly description?: string | undefined;
  /** Changes with what `children` shows: the new content begins at its top. */
  readonly contentKey: string;
  /** Gets the focus back when the settings close. */
  readonly restoreFocusTarget?: HTMLElement | null | undefined;
  /** Menus and select lists of the content belong into this element. */
  readonly onContentElement?: ((content: HTMLElement) => void) | undefined;
  /** The list of sections. */
  readonly sidebar: JSX.Element;
  /** Stands before the title, such as a way to the list of sections where that is hidden. */
  readonly leading?: JSX.Element;
  readonly footer?: JSX.Element;
  readonly children: JSX.Element;
}

const Placed = (props: SettingsDialogShellProps & { readonly mounts: SettingsMounts }) => {
  const fades = createScrollFades();
  let scroller!: HTMLDivElement;
  onCleanup(fades.stop);
  onCleanup(() => {
    const target = props.restoreFocusTarget;
    // The page that comes next is drawn first.
    queueMicrotask(() => {
      if (document.activeElement === document.body && target?.isConnected) target.focus({ preventScroll: true });
    });
  });
  createEffect(
    on(
      () => props.contentKey,
      () => {
        scroller.scrollTop = 0;
        fades.remeasure();
      },
      { defer: true },
    ),
  );
  return (
    <>
      <Portal mount={props.mounts.nav} ref={(holder) => holder.classList.add('settings-page-nav-group')}>
        {props.sidebar}
      </Portal>
      <Portal mount={props.mounts.content} ref={(holder) => holder.classList.add('settings-page-section')}>
        <section class={cx('settings-modal', props.class)}>
          <div class="settings-modal-main">
            <div
              class="settings-modal-scroll-frame"
              ref={(element) => {
                scroller = element;
                fades.bind(element);
              }}
              classList={fades.classes()}
              onScroll={fades.measure}
            >
              <header class="settings-modal-header">
                {props.leading}
                <div>
                  <h2 class="settings-modal-title">{props.title}</h2>
                  <Show when={props.description}>
                    <p class="settings-modal-description">{props.description}</p>
                  </Show>
                </div>
              </header>
              <div
                class="settings-modal-content"
                ref={(content) => {
                  fades.watch(content);
                  props.onContentElement?.(content);
                }}
              >
                {props.children}
              </div>
            </div>
            <footer class="settings-modal-footer">{props.footer}</footer>
          </div>
        </section>
      </Portal>
    </>
  );
};

/** A settings screen: its list of sections, and the section that is open. It draws itself into the two places of a settings page. */
export const SettingsDialogShell = (props: SettingsDialogShellProps) => (
  <Show when={props.open && props.page} keyed>
    {(mounts) => <Placed {...props} mounts={mounts} />}
  </Show>
);
