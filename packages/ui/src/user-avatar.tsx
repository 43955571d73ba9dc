import { type ComponentProps, createEffect, createSignal, on, Show, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import './user-avatar.css';

export interface Person {
  readonly name: string;
  readonly email: string;
  readonly avatarUrl?: string | null | undefined;
}

const firstLetter = (word = ''): string => Array.from(word)[0] ?? '';

/** The first letters of the first and the last word of the name, else the first letter of the address. */
export const userInitials = ({ name, email }: Pick<Person, 'name' | 'email'>): string => {
  const [first, ...others] = name.split(/\s+/u).filter(Boolean);
  return (firstLetter(first) + firstLetter(others.at(-1)) || firstLetter(email.trim())).toLocaleUpperCase();
};

export interface UserAvatarProps extends ComponentProps<'span'> {
  user: Person;
  /** Whether the name stands beside it, so that screen readers pass it over. */
  decorative?: boolean | undefined;
}

export const UserAvatar = (props: UserAvatarProps) => {
  const [own, rest] = splitProps(props, ['user', 'decorative', 'class']);
  const [hasFailed, setFailed] = createSignal(false);
  createEffect(
    on(
      () => own.user.avatarUrl,
      () => setFailed(false),
    ),
  );
  return (
    <span
      class={cx('tevu-avatar', own.class)}
      role="img"
      aria-label={own.user.name || own.user.email}
      aria-hidden={own.decorative ? 'true' : undefined}
      {...rest}
    >
      <Show when={!hasFailed() && own.user.avatarUrl} fallback={userInitials(own.user)}>
        {(address) => <img src={address()} alt="" draggable={false} onError={() => setFailed(true)} />}
      </Show>
    </span>
  );
};
