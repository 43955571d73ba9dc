/*
 * Offers HandoffCards as a waiting card with the order 10.
 */
import type { WaitingCard } from '../plugged-cards.ts';
import { HandoffCards } from './handoff-cards.tsx';

export default { id: 'handoffs', order: 10, content: HandoffCards } satisfies WaitingCard;
