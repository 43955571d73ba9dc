import { LabelTooltip, LabelTooltipTrigger } from '@tevu/ui/label-tooltip.tsx';
import type { ComponentProps, ParentProps } from 'solid-js';
import './rail-button.css';

interface RailButtonProps extends ParentProps {
  readonly label: string;
  /** What it leads to is on the screen. */
  readonly isCurrent: boolean;
  readonly onClick?: () => void;
}

const Square = (props: ComponentProps<'button'>) => <button type="button" {...props} class="rail-button" />;

/** An entry of a rail: a sign that names itself on the side where there is room. */
export const RailButton = (props: RailButtonProps) => (
  <LabelTooltip content={props.label} placement="right">
    <LabelTooltipTrigger
      as={Square}
      aria-label={props.label}
      aria-current={props.isCurrent ? 'page' : undefined}
      onClick={() => props.onClick?.()}
    >
      {props.children}
    </LabelTooltipTrigger>
  </LabelTooltip>
);
