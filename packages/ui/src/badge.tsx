import { type ComponentProps, splitProps } from 'solid-js';
import './badge.css';
import { cx } from './cx.ts';

export type BadgeVariant =
  | 'default'
  | 'secondary'
  | 'destructive'
  | 'outline'
  | 'ghost'
  | 'link'
  | 'new'
  | `${'primary' | 'destructive' | 'success' | 'warning' | 'info'}-${'light' | 'outline'}`;

export const badgeVariants = (variant: BadgeVariant = 'default'): string => `tevu-badge tevu-badge-variant-${variant}`;

export interface BadgeProps extends ComponentProps<'span'> {
  variant?: BadgeVariant | undefined;
}

export const Badge = (props: BadgeProps) => {
  const [own, rest] = splitProps(props, ['variant', 'class', 'children']);
  const variant = () => own.variant ?? 'secondary';
  return (
    <span
      class={cx(badgeVariants(variant()), own.class)}
      data-slot="badge"
      data-variant={variant()}
      role="presentation"
      {...rest}
    >
      {own.children}
    </span>
  );
};
