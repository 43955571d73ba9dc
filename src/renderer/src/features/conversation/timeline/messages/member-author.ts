const UUID = /^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/i;

/** The name of a team member who wrote a message: as the team knows them now, else as the message does. Null when none is known. */
export const memberName = (known: string | null | undefined, stored: string): string | null =>
  [known, stored].map((name) => name?.trim() ?? '').find((name) => name !== '' && !UUID.test(name)) ?? null;
