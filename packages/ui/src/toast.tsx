import { classifyFailure } from '@tevu/contracts/failure-causes';
import { type Accessor, createSignal, type JSX, type Setter } from 'solid-js';
import { ErrorReference } from './error-reference.tsx';
import { type FailureReport, unknownFailure } from './failure-report.ts';
import { currentText } from './text.tsx';

/** How long a toast stays. Screens that keep a time of their own beside one use the same. */
export const TOAST_DURATION = 6000;

export type ToastId = string | number;
export type ToastKind = 'default' | 'success' | 'info' | 'warning' | 'error' | 'loading';
export type ToastPosition = 'top-left' | 'top-center' | 'top-right' | 'bottom-left' | 'bottom-center' | 'bottom-right';

/** A text, or what draws one. */
export type ToastContent = JSX.Element | (() => JSX.Element);

export interface ToastButton {
  readonly label: JSX.Element;
  readonly onClick?: (event: MouseEvent) => void;
}

export interface ToastOptions {
  /** A toast with the id of a shown one takes its place. */
  readonly id?: ToastId;
  readonly description?: ToastContent;
  /** In milliseconds. `Infinity` keeps it until it is dismissed. */
  readonly duration?: number;
  /** Closes the toast, unless its handler prevents the event. */
  readonly action?: ToastButton;
  readonly cancel?: ToastButton;
  /** Null draws none. */
  readonly icon?: JSX.Element | null;
  readonly position?: ToastPosition;
  readonly closeButton?: boolean;
  /** Draws the content alone, without a frame around it. */
  readonly unstyled?: boolean;
  readonly class?: string;
  /** The person or the code closed it. */
  readonly onDismiss?: (id: ToastId) => void;
  /** Its time ran out. */
  readonly onAutoClose?: (id: ToastId) => void;
}

export interface FailureToastOptions extends ToastOptions {
  /** What went wrong. Its reference, which a person can copy, stands under the description. */
  readonly error?: unknown;
  /** The sentence for an `error` that has none of its own, where no `description` is given. */
  readonly fallback?: string;
  /** Told to the page's root once the toast is on the screen. */
  readonly report?: FailureReport;
}

export interface ToastData extends ToastOptions {
  readonly kind: ToastKind;
  readonly message: ToastContent;
  readonly report?: FailureReport | undefined;
}

export interface ShownToast {
  readonly id: ToastId;
  readonly data: Accessor<ToastData>;
  readonly update: Setter<ToastData>;
}

const [toasts, setToasts] = createSignal<readonly ShownToast[]>([]);

/** Oldest first. */
export const shownToasts: Accessor<readonly ShownToast[]> = toasts;

/** Takes a toast away without telling anybody. */
export const removeToast = (id: ToastId): void => {
  setToasts((shown) => shown.filter((toast) => toast.id !== id));
};

let lastId = 0;

const show = (data: ToastData): ToastId => {
  const id = data.id ?? ++lastId;
  const shown = toasts().find((toast) => toast.id === id);
  if (shown) {
    shown.update(() => data);
  } else {
    const [current, update] = createSignal(data);
    setToasts((others) => [...others, { id, data: current, update }]);
  }
  return id;
};

const dismiss = (id?: ToastId): void => {
  for (const toast of toasts().filter((shown) => id === undefined || shown.id === id)) {
    removeToast(toast.id);
    toast.data().onDismiss?.(toast.id);
  }
};

const toastOf =
  (kind: ToastKind) =>
  (message: ToastContent, options: ToastOptions = {}): ToastId =>
    show({ ...options, kind, message });

const draw = (content: ToastContent): JSX.Element => (typeof content === 'function' ? content() : content);

/** What a toast says about a failure: its sentence, and under it the code to quote. */
const failureDescription = (error: unknown, description: ToastContent, fallback: string | undefined): ToastContent => {
  const details = currentText().errorDetails(error, fallback ?? '');
  const sentence = description ?? (fallback === undefined ? undefined : details.message);
  if (!details.reference) return sentence;
  return () => (
    <>
      {draw(sentence)}
      <ErrorReference reference={details.reference} />
    </>
  );
};

const failureToastOf =
  (kind: 'error' | 'warning') =>
  (message: ToastContent, options: FailureToastOptions = {}): ToastId => {
    const { error, fallback, ...rest } = options;
    return show({
      // The same trouble twice is one toast.
      ...(typeof message === 'string' ? { id: `${kind}:${message}` } : {}),
      ...rest,
      ...('error' in options ? { description: failureDescription(error, rest.description, fallback) } : {}),
      kind,
      message,
    });
  };

type Outcome<Value> = ToastContent | ((value: Value) => ToastContent);

export interface PromiseToastOptions<Value> extends Omit<ToastOptions, 'description'> {
  readonly loading: ToastContent;
  /** Without it the toast goes away when the work is done. */
  readonly success?: Outcome<Value>;
  readonly error: Outcome<unknown>;
  readonly report?: Partial<FailureReport>;
}

const outcome = <Value,>(content: Outcome<Value>, value: Value): ToastContent =>
  typeof content === 'function' ? (content as (value: Value) => ToastContent)(value) : content;

/** Follows work from its start to its end. The caller keeps the promise, and its failure. */
const followPromise = <Value,>(
  work: Promise<Value> | (() => Promise<Value>),
  { loading, success, error, report, ...options }: PromiseToastOptions<Value>,
): ToastId => {
  const id = show({ ...options, duration: Number.POSITIVE_INFINITY, kind: 'loading', message: loading });
  const finish = (kind: ToastKind, message: ToastContent, failure?: FailureReport) =>
    show({ ...options, id, kind, message, report: failure });
  (typeof work === 'function' ? work() : work).then(
    (value) => (success === undefined ? removeToast(id) : finish('success', outcome(success, value))),
    (reason) =>
      finish('error', outcome(error, reason), {
        ...unknownFailure,
        source: 'action',
        cause_code: classifyFailure(reason),
        ...report,
      }),
  );
  return id;
};

/** Short notices. Each call answers the toast's id, which `dismiss` takes; without one `dismiss` closes all. */
export const toast = Object.assign(toastOf('default'), {
  success: toastOf('success'),
  info: toastOf('info'),
  loading: (message: ToastContent, options: ToastOptions = {}) =>
    toastOf('loading')(message, { duration: Number.POSITIVE_INFINITY, ...options }),
  warning: failureToastOf('warning'),
  error: failureToastOf('error'),
  promise: followPromise,
  /** A toast whose whole content is the caller's. */
  custom: (content: (id: ToastId) => JSX.Element, options: ToastOptions = {}): ToastId => {
    const id = options.id ?? ++lastId;
    return show({ unstyled: true, ...options, id, kind: 'default', message: () => content(id) });
  },
  dismiss,
});

/** How an action that the person started came out. */
export const actionToast = { success: toast.success, warning: toast.warning, error: toast.error };
