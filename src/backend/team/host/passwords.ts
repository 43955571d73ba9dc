/** Passwords of members, of which only a salted hash is kept. */
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { record, type TypeOf, text } from '@tevu/contracts/decoder-kit';

const hashed = promisify<string, Buffer, number, { N: number; r: number; p: number; maxmem: number }, Buffer>(scrypt);
const KEY_BYTES = 32;
/** 32 MiB and some 50 ms for each password: a stolen file must not give them away. */
const COST = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 2 ** 20 } as const;

export const storedPassword = record({ salt: text(64, 1), hash: text(128, 1) });
export interface StoredPassword extends TypeOf<typeof storedPassword> {}

export const hashPassword = async (password: string): Promise<StoredPassword> => {
  const salt = randomBytes(16);
  const hash = await hashed(password, salt, KEY_BYTES, COST);
  return { salt: salt.toString('base64url'), hash: hash.toString('base64url') };
};

const NOBODYS: StoredPassword = { salt: 'AAAAAAAAAAAAAAAAAAAAAA', hash: Buffer.alloc(KEY_BYTES).toString('base64url') };
/** Takes as long for a member that does not exist, so that nobody learns which names do. */
export const isPasswordOf = async (stored: StoredPassword | undefined, password: string): Promise<boolean> => {
  const { salt, hash } = stored ?? NOBODYS;
  const given = await hashed(password, Buffer.from(salt, 'base64url'), KEY_BYTES, COST);
  const expected = Buffer.from(hash, 'base64url');
  return stored !== undefined && expected.length === given.length && timingSafeEqual(expected, given);
};
