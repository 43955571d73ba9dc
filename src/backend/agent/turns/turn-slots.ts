import { type Lane, laneKey } from './lanes.ts';

/** The message with which a lane would go on. */
export interface LaneHead {
  readonly createdAt: string;
}

interface SlotPorts {
  /** Lanes that may run at once; null for any number. */
  readonly limit: () => number | null;
  readonly runningLanes: () => number;
  /** Every lane that could start now but for its slot, with what it would start. */
  readonly waitingLanes: () => readonly { readonly lane: Lane; readonly head: LaneHead }[];
}

/** Shares the turns that this computer can run at once: whoever has waited longest comes first. */
export class TurnSlots {
  readonly #ports: SlotPorts;

  constructor(ports: SlotPorts) {
    this.#ports = ports;
  }

  /** The lanes that may take a slot now; null when there is no limit. */
  next(): Lane[] | null {
    const { limit, runningLanes, waitingLanes } = this.#ports;
    const slots = limit();
    if (slots === null) return null;
    const free = slots - runningLanes();
    if (free <= 0) return [];
    return waitingLanes()
      .toSorted(({ head: one, lane }, { head: other, lane: otherLane }) =>
        one.createdAt === other.createdAt ? compare(laneKey(lane), laneKey(otherLane)) : compare(one.createdAt, other.createdAt),
      )
      .slice(0, free)
      .map(({ lane }) => lane);
  }
}

const compare = (one: string, other: string): number => (one < other ? -1 : one > other ? 1 : 0);
