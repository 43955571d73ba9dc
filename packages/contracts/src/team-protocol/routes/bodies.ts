import { type Decoder, decodeRecord } from '../../decoder-kit.ts';

/** For requests that say everything by their address. What stands in the body is not looked at. */
export const noFields: Decoder<undefined> = () => undefined;

/** For answers that say only that it is done. */
export const done: Decoder<undefined> = (value) => {
  if (value !== undefined) decodeRecord(value, 'team response');
};
