/**
 * The names under which a host announces what it can do for its members. They are compared exactly; a feature that grows gets a
 * further name beside the old one, so released names never change.
 */
export const AGENT_ACCESS_CAPABILITY = 'agent-access-v1';
export const AGENT_ADMIN_CAPABILITY = 'agent-admin-v1';
export const AGENT_APPROVAL_MODES_CAPABILITY = 'agent-approval-modes-v1';
export const AGENT_BACKUP_MODELS_CAPABILITY = 'agent-backup-models-v1';
export const AGENT_HIDDEN_CAPABILITY = 'agent-hidden-v1';
export const AGENT_HOST_SETTINGS_CAPABILITY = 'agent-host-settings-v1';
/**
 * Has no version ending, unlike its neighbours. Adding one for the sake of uniformity would break
 * the exact comparison.
 */
export const AGENT_PROFILE_GENERATION_CAPABILITY = 'agent-profile-generation';
export const AGENT_TASK_LIMIT_CAPABILITY = 'agent-task-limit-v1';
export const BITWARDEN_CONNECTOR_CAPABILITY = 'bitwarden-connector-v1';
export const BROWSER_PROFILES_CAPABILITY = 'browser-profiles-v1';
export const BROWSER_SECRET_VAULT_CAPABILITY = 'browser-secret-vault-v1';
export const BROWSER_USER_CONTROL_CAPABILITY = 'browser-user-control';
export const CACHE_EXPIRY_COMPACTION_CAPABILITY = 'cache-expiry-compaction-v1';
export const CLAUDE_API_KEY_CAPABILITY = 'claude-api-key-v1';
export const CLAUDE_PROXY_MEMBER_SEND_CAPABILITY = 'claude-proxy-member-send-v1';
/**
 * The constant says SEND but the announced name does not. The three proxy names share a beginning
 * and are still separate capabilities, so a test for a prefix would confuse them.
 */
export const CLAUDE_PROXY_SEND_CAPABILITY = 'claude-proxy-v1';
export const CLAUDE_PROXY_SOCKS5_CAPABILITY = 'claude-proxy-socks5-v1';
export const EVENTS_CAPABILITY = 'events-v1';
export const MESSAGE_RECEIPTS_CAPABILITY = 'message-receipts-v1';
export const ONEPASSWORD_CONNECTOR_CAPABILITY = 'onepassword-connector-v1';
export const PROJECT_SPACES_CAPABILITY = 'project-spaces-v1';
export const PROVIDER_ACCOUNTS_CAPABILITY = 'provider-accounts-v1';
/**
 * The announced name has the singular `account`, while the one above has the plural; each must be
 * kept letter for letter.
 */
export const PROVIDER_ACCOUNT_RELAY_CAPABILITY = 'provider-account-relay-v1';
export const PROVIDER_USAGE_RESET_CAPABILITY = 'provider-usage-reset-v1';
export const ROUTINE_FLOWS_CAPABILITY = 'routine-flows-v1';
export const SIDE_QUESTION_CAPABILITY = 'side-question-v1';
export const STORAGE_DISK_CAPABILITY = 'storage-disk-v1';
/**
 * From here to the ZIP name, the constants begin with TEAM but their values do not, and the values
 * carry no version. A value therefore cannot be derived from its constant.
 */
export const TEAM_AGENT_CREATE_MODEL_CAPABILITY = 'agent-create-model';
/**
 * Does not contain the narrower attachment names below: under exact comparison, a host that
 * announces only this one does not match a test for `eml-attachments`.
 */
export const TEAM_ANY_FILE_ATTACHMENTS_CAPABILITY = 'any-file-attachments';
export const TEAM_BROWSER_NAVIGATION_CAPABILITY = 'browser-navigation';
export const TEAM_EML_ATTACHMENTS_CAPABILITY = 'eml-attachments';
export const TEAM_MEDIA_ATTACHMENTS_CAPABILITY = 'media-attachments';
export const TEAM_MP4_ATTACHMENTS_CAPABILITY = 'mp4-attachments';
export const TEAM_SVG_ATTACHMENTS_CAPABILITY = 'svg-attachments';
export const TEAM_ZIP_ATTACHMENTS_CAPABILITY = 'zip-attachments';
/**
 * The only name here that ends in `v2`; a host that announces `vault-v1` does not match it.
 */
export const VAULT_CAPABILITY = 'vault-v2';
export const WORKFLOWS_CAPABILITY = 'workflows-v1';
export const WORKSPACE_DIRECTORY_CAPABILITY = 'workspace-directory-v1';
