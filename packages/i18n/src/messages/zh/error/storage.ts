import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/storage.ts';

export default {
  'error.storage.unsupported': '此服务器不支持存储。',
  'error.storage.agentMissing': '该智能体不存在。',
  'error.storage.unreadableFile': 'tevu 无法读取 {path}。文件已损坏。',
} satisfies TranslationOf<typeof english>;
