/** What a program asks to be allowed, as people read it, and the answer as the program reads it. */
import type { ApprovalPermissions } from '@tevu/contracts/ipc-approvals';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';

export type ApprovalDecision = 'accept' | 'decline';

export interface ApprovalRequest {
  readonly kind: 'command' | 'file-change' | 'permissions';
  /** Of older programs, which name the thread and the answer in another way, and no turn. */
  readonly isOlderForm?: true;
}
/** By the method with which a program asks. */
export const APPROVAL_REQUESTS: Readonly<Record<string, ApprovalRequest>> = {
  'item/commandExecution/requestApproval': { kind: 'command' },
  'item/fileChange/requestApproval': { kind: 'file-change' },
  'item/permissions/requestApproval': { kind: 'permissions' },
  execCommandApproval: { kind: 'command', isOlderForm: true },
  applyPatchApproval: { kind: 'file-change', isOlderForm: true },
};

const textsIn = (value: unknown): string[] => (Array.isArray(value) ? value.filter(isString) : []);

/** A place that a program names by a pattern or by its use. */
const placeText = (path: unknown): string[] => {
  if (!isDynamicRecord(path)) return [];
  const { type, value } = path;
  if (type === 'path') return textsIn([path.path]);
  if (type === 'glob_pattern') return textsIn([path.pattern]);
  if (!isDynamicRecord(value) || !isString(value.kind)) return ['?'];
  return [value.kind === 'root' ? '/' : [value.kind, ...textsIn([value.path, value.subpath])].join(' ')];
};

/** Everything that an acceptance would grant, in whichever of its two forms the program lists it. */
export const approvalPermissions = (params: unknown): ApprovalPermissions => {
  const asked = isDynamicRecord(params) && isDynamicRecord(params.permissions) ? params.permissions : {};
  const files = isDynamicRecord(asked.fileSystem) ? asked.fileSystem : {};
  const entries = Array.isArray(files.entries) ? files.entries.filter(isDynamicRecord) : [];
  const places = (access: 'read' | 'write'): string[] => {
    const listed = entries.filter((entry) => entry.access === access).flatMap(({ path }) => placeText(path));
    return [...new Set([...textsIn(files[access]), ...listed])];
  };
  return {
    fileSystem: { read: places('read'), write: places('write') },
    network: isDynamicRecord(asked.network) && asked.network.enabled === true,
  };
};

export const approvalReply = (method: string, params: unknown, decision: ApprovalDecision, rejection: string): unknown => {
  if (method === 'item/permissions/requestApproval') {
    const asked = isDynamicRecord(params) && isDynamicRecord(params.permissions) ? params.permissions : {};
    // Only what the person has seen.
    const shown = Object.entries(asked).filter(([name]) => name === 'fileSystem' || name === 'network');
    return { permissions: decision === 'accept' ? Object.fromEntries(shown) : {}, scope: 'turn' };
  }
  if (!APPROVAL_REQUESTS[method]?.isOlderForm) return { decision };
  return { decision: decision === 'accept' ? 'approved' : { denied: { rejection } } };
};
