const CAUSES = 8;
const CODE = /^[A-Z][A-Z0-9_]{1,40}$/;

/** What the system or the database calls a failure, or one of its causes. Unlike their texts it names no file of a person. */
export const errorCode = (
  failure: unknown,
  isWanted: (code: string) => boolean = (code) => CODE.test(code),
): { readonly code?: string; readonly errcode?: number } => {
  let current = failure;
  for (let depth = 0; depth < CAUSES && typeof current === 'object' && current !== null; depth++) {
    const { code, errcode, cause } = current as { readonly code?: unknown; readonly errcode?: unknown; readonly cause?: unknown };
    if (typeof code === 'string' && isWanted(code)) return { code, ...(typeof errcode === 'number' && { errcode }) };
    current = cause;
  }
  return {};
};
