/** What a person had open last, by server or space. A record that cannot be read or written costs only itself. */
import { type Decoder, decoder, filled, mapOf } from '@tevu/contracts/decoder-kit';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';

const decodeChoices: Decoder<Record<string, string>> = decoder(mapOf(filled(INPUT_LIMITS.identifier)), 'Invalid choices.');

export const readChoices = (key: string, storage: Storage = localStorage): Readonly<Record<string, string>> => {
  try {
    return decodeChoices(JSON.parse(storage.getItem(key) ?? '{}'));
  } catch {
    return {};
  }
};

export const writeChoice = (key: string, place: string, choice: string | null, storage: Storage = localStorage): void => {
  const { [place]: _former, ...others } = readChoices(key, storage);
  try {
    storage.setItem(key, JSON.stringify(choice === null ? others : { ...others, [place]: choice }));
  } catch {
    // The storage is full: the choice holds until the window closes.
  }
};
