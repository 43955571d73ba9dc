import type { PluggedNotice } from '../../composer/notices/plugged-notices.ts';
import { BackgroundWorkOfAgent } from './background-work-of-agent.tsx';

export default { id: 'background-work', order: 5, content: BackgroundWorkOfAgent } satisfies PluggedNotice;
