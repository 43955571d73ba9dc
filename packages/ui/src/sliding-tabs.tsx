import { Tabs, useTabsContext } from '@kobalte/core/tabs';
import { type ComponentProps, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import './sliding-tabs.css';

interface RootProps extends Omit<ComponentProps<'div'>, 'onChange' | 'ref'> {
  /** The selected tab. */
  value?: string | undefined;
  defaultValue?: string | undefined;
  onChange?: ((value: string) => void) | undefined;
  /** "automatic" selects as the arrow keys move, "manual" on Enter. */
  activationMode?: 'automatic' | 'manual' | undefined;
  disabled?: boolean | undefined;
}

const Root = (props: RootProps) => <Tabs activationMode="automatic" {...props} orientation="horizontal" />;

interface ListProps extends Omit<ComponentProps<'div'>, 'ref'> {
  /** 28 px high in small controls, 32 px elsewhere. */
  size?: 'sm' | 'md' | undefined;
}

const List = (props: ListProps) => {
  const [own, rest] = splitProps(props, ['size', 'class', 'children']);
  return (
    <Tabs.List data-size={own.size ?? 'md'} {...rest} class={cx('tevu-sliding-tabs', own.class)}>
      <Tabs.Indicator class="tevu-sliding-tabs-pill" />
      {own.children}
    </Tabs.List>
  );
};

interface TriggerProps extends Omit<ComponentProps<'button'>, 'ref' | 'type' | 'value'> {
  value: string;
}

const Trigger = (props: TriggerProps) => {
  const [own, rest] = splitProps(props, ['class']);
  return <Tabs.Trigger data-sound-select="" {...rest} class={cx('tevu-sliding-tabs-trigger', own.class)} />;
};

const ContentSlot = (props: ComponentProps<'div'>) => (
  <div {...props} class={cx('tevu-sliding-tabs-content-slot', props.class)} />
);

interface ContentProps extends Omit<ComponentProps<'div'>, 'ref'> {
  value: string;
}

const Content = (props: ContentProps) => {
  const [own, rest] = splitProps(props, ['class', 'value']);
  const tabs = useTabsContext();
  const isHidden = () => tabs.listState().selectedKey() !== own.value;
  return (
    <Tabs.Content
      {...rest}
      value={own.value}
      forceMount
      class={cx('tevu-sliding-tabs-content', own.class)}
      aria-hidden={isHidden() ? 'true' : undefined}
      inert={isHidden()}
    />
  );
};

/**
 * Tabs whose mark slides from one to the next. The panels lie in a `ContentSlot`, as high as the highest of them, and keep
 * their state while another one shows.
 */
export const SlidingTabs = { Root, List, Trigger, ContentSlot, Content };
