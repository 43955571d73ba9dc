/** Why a host refused a request, for the program of the member. A member's connection ends on a code that is not here. */
export const TEAM_ERROR_CODES = [
  'client_update_required',
  'host_update_required',
  'protocol_error',
  'project_scope_update_required',
] as const;
export type TeamErrorCode = (typeof TEAM_ERROR_CODES)[number];
