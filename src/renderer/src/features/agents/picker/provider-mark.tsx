import { ProviderLogo } from '@tevu/brand/provider-logo.tsx';
import { SlidersHorizontalIcon } from '@tevu/ui/icon.tsx';
import { Show } from 'solid-js';
import { CUSTOM_RAIL, type PickerRail } from './picker-entries.ts';

/** A provider's logo; null for a provider that only a newer host knows. Own endpoints never borrow another's. */
export const ProviderMark = (props: { readonly rail: PickerRail | null }) => (
  <Show when={props.rail !== CUSTOM_RAIL} fallback={<SlidersHorizontalIcon />}>
    <ProviderLogo provider={props.rail ?? 'unknown'} />
  </Show>
);
