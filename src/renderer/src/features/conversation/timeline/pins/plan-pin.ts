interface Plan {
  readonly id: string;
  readonly preview: string;
}

export interface PinReplacement {
  readonly unpinIds: readonly string[];
  readonly pin?: Plan;
}

/** Who pinned a plan wants to see how far the agent is: a newer plan takes the place of the pinned one. */
export const planPinReplacement = (pinnedIds: readonly string[], plans: readonly Plan[]): PinReplacement | null => {
  const current = plans.at(-1);
  const pinned = plans.filter(({ id }) => pinnedIds.includes(id));
  if (!current || pinned.length === 0) return null;
  const unpinIds = pinned.filter(({ id }) => id !== current.id).map(({ id }) => id);
  if (unpinIds.length === 0) return null;
  return pinned.includes(current) ? { unpinIds } : { unpinIds, pin: current };
};
