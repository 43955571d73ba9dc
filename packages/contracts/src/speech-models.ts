/** Models on this computer that write down speech, and the one that speaks. */
import { anyText, type Decoder, decoder, nullable, number, oneOf, record, type TypeOf } from './decoder-kit.ts';

export const VOICE_MODELS = ['parakeet-tdt-0.6b-v3', 'bark-3.0-plus', 'whisper-turbo'] as const;
export const SPEECH_MODELS = ['supertonic-3'] as const;

/**
 * Spread into both status records below, so a change here reaches both decoders. No rule ties the
 * fields together: a progress or message is not checked against the phase.
 */
const download = {
  phase: oneOf(['missing', 'downloading', 'ready', 'error']),
  /** Percent, while it downloads. */
  progress: nullable(number),
  message: nullable(anyText),
};
/**
 * Ids are checked against the list, so a new model must be added to VOICE_MODELS before its status
 * can be decoded.
 */
const voice = record({ modelId: oneOf(VOICE_MODELS), ...download });
export interface VoiceModelStatus extends TypeOf<typeof voice> {}
export const decodeVoiceModelStatus: Decoder<VoiceModelStatus> = decoder<VoiceModelStatus>(voice, 'Invalid voice model status.');
const speech = record({ modelId: oneOf(SPEECH_MODELS), ...download });
export interface SpeechModelStatus extends TypeOf<typeof speech> {}
export const decodeSpeechModelStatus: Decoder<SpeechModelStatus> = decoder<SpeechModelStatus>(
  speech,
  'Invalid speech model status.',
);
