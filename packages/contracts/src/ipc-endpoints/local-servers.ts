/*
 * Creates, restarts and deletes local servers, checking each payload with a small decoder built
 * here.
 */
import { type Decoder, decoder, identifier, record, text } from '../decoder-kit.ts';
import { INPUT_LIMITS } from '../input-limits.ts';
import { decodeServerId } from '../server-selection.ts';
import { decodeNothing, request } from './endpoint.ts';

/**
 * The name is bounded by the shared input limit, so a change there changes what this accepts.
 */
const newServer: Decoder<{ name: string }> = decoder(record({ name: text(INPUT_LIMITS.serverName) }), 'Invalid server name.');
/**
 * Shared by restart and delete, which both need just the id.
 */
const reference: Decoder<{ serverId: string }> = decoder(record({ serverId: identifier }), 'Invalid server.');

export const localServersEndpoints = {
  create: request('plain', 'any', { payload: newServer, answer: decodeServerId }),
  restart: request('plain', 'any', { payload: reference, answer: decodeNothing }),
  delete: request('plain', 'any', { payload: reference, answer: decodeNothing }),
} as const;
