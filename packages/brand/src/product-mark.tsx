import { type JSX, splitProps } from 'solid-js';

interface ProductMarkProps extends Omit<JSX.SvgSVGAttributes<SVGSVGElement>, 'children'> {
  /** The leaf has the colour of the rest, where the accent would be one too many. */
  plain?: boolean | undefined;
}

/** The product's mark: a T with a leaf, in the colour of the text around it. */
export const ProductMark = (props: ProductMarkProps) => {
  const [own, rest] = splitProps(props, ['plain']);
  return (
    <svg viewBox="0 0 16 16" fill="currentcolor" aria-hidden="true" {...rest}>
      <path d="M1 1h8v14a5 5 0 0 1-5-5V6H1z" />
      <path d="M10 1h5a5 5 0 0 1-5 5z" fill={own.plain ? undefined : 'var(--tevu-accent-text)'} />
    </svg>
  );
};
