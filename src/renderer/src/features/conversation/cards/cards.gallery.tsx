import type { AgentPromptQuestion } from '@tevu/contracts/prompts';
import type { UiBlockState } from '@tevu/contracts/ui-block-state';
import type { UiBlockSpec } from '@tevu/contracts/ui-blocks';
import { CalendarClockIcon } from '@tevu/ui/icon.tsx';
import type { JSX } from 'solid-js';
import type { ActionMarker } from '../model/action-marker.ts';
import type { PendingApproval } from '../turns.ts';
import { ChatActionCard } from './actions/chat-action-card.tsx';
import { McpSignInChatCard } from './actions/mcp-sign-in-chat-card.tsx';
import { ApprovalCard } from './approval/approval-card.tsx';
import { UiBlockingBlock } from './blocks/ui-blocking-block.tsx';
import './chat-cards.css';
import { ActionMarkerLine } from './markers/action-marker-line.tsx';
import { AnsweredQuestions } from './question/answered-questions.tsx';
import { QuestionPromptBubble } from './question/question-prompt-bubble.tsx';

const place = { requestId: 'request', agentId: 'otto', threadId: 'thread', turnId: 'turn' };
const command: PendingApproval = {
  ...place,
  kind: 'command',
  command: 'git push origin export-in-batches',
  cwd: '/home/mara/Tevu/Agents/otto/billing',
  reason: 'Publish the branch, so that the tests run on it',
  grantRoot: null,
  permissions: null,
};
const handoff: PendingApproval = {
  ...command,
  kind: 'delegation-budget',
  command: null,
  cwd: null,
  reason: null,
  delegation: {
    rootMessageId: 'message',
    recipients: [
      { agentId: 'faye', name: 'Faye' },
      { agentId: 'pip', name: 'Pip' },
    ],
    text: 'The export is ready. Please tell the customers what changes for them, and check the numbers of March.',
    attachments: [{ name: 'export-0314.log' }],
    depth: 1,
    automaticUsed: 8,
    status: 'pending',
    createdAt: '2026-03-14T09:41:00Z',
    updatedAt: '2026-03-14T09:41:00Z',
  },
};
const taken = async (): Promise<boolean> => {
  await new Promise((resolve) => setTimeout(resolve, 1500));
  return false;
};
const answer = { agentName: 'Otto', onApprove: taken, onReject: taken };

const german =
  'Soll die Benachrichtigungseinstellung für Arbeitsbereichsverantwortliche zurückgesetzt oder die Rechnungsdatenübertragung wiederholt werden?';
const questions: AgentPromptQuestion[] = [
  {
    id: 'invoice',
    header: 'Invoice',
    question: 'Two invoices from Lumen carry the number 2291. Which one is right?',
    isSecret: false,
    options: [
      { label: 'The one from March 11 (recommended)', description: '€ 480.00, matches the order', recommended: true },
      { label: 'The one from March 3', description: '€ 408.00' },
      { label: 'Neither, ask Lumen', description: '' },
    ],
  },
  {
    id: 'reminders',
    header: 'Reminders',
    question: german,
    isSecret: false,
    multiSelect: true,
    options: [
      { label: 'Benachrichtigungseinstellungen zurücksetzen', description: 'Gilt für alle Arbeitsbereichsverantwortlichen' },
      { label: 'Rechnungsdatenübertragung wiederholen', description: '', recommended: true },
    ],
  },
  { id: 'code', header: 'Code', question: 'What is the code of the bank?', isSecret: true, options: null },
];
const ask = async (): Promise<boolean> => {
  await new Promise((resolve) => setTimeout(resolve, 1500));
  return true;
};

const pending: UiBlockState = { status: 'pending' };
const blocks: readonly (readonly [UiBlockSpec, UiBlockState?])[] = [
  [
    {
      type: 'confirm',
      title: 'Book the 8:12 to Hamburg?',
      fields: [
        { label: 'Price', value: '€ 64.90' },
        { label: 'Seat', select: 'seat', options: ['Window', 'Aisle'] },
      ],
      preview: Array.from({ length: 12 }, (_, stop) => `${8 + stop}:12 Stop ${stop + 1}`).join('\n'),
      confirmHold: 1000,
      actions: [
        { id: 'book', label: 'Book', style: 'primary' },
        { id: 'later', label: 'Ask me tomorrow' },
        { id: 'no', label: 'No', style: 'ghost' },
      ],
    },
  ],
  [
    {
      type: 'choice',
      title: 'Which reports do you want?',
      multiple: true,
      submit: 'Make them',
      options: [
        { id: 'tax', label: 'Tax', meta: 'For March', selected: true },
        { id: 'travel', label: 'Travel' },
      ],
    },
  ],
  [
    {
      type: 'quick_replies',
      title: 'Shall I go on?',
      allowText: true,
      options: [
        { id: 'yes', label: 'Go on' },
        { id: 'pause', label: 'Later' },
      ],
    },
  ],
  [
    {
      type: 'form',
      title: 'A new customer',
      fields: [
        { kind: 'text', id: 'name', label: 'Name', required: true, placeholder: 'Lumen GmbH' },
        { kind: 'segmented', id: 'size', label: 'Size', options: ['Small', 'Medium', 'Large'], value: 'Small' },
        { kind: 'select', id: 'country', label: 'Country', options: ['Germany', 'Austria'], value: 'Austria' },
        { kind: 'date', id: 'since', label: 'Since', value: '2026-03-14' },
        { kind: 'textarea', id: 'notes', label: 'Notes' },
        { kind: 'text', id: 'key', label: 'Key', secret: true },
      ],
    },
  ],
  [
    {
      type: 'choice',
      title: 'Which report do you want?',
      options: [
        { id: 'tax', label: 'Tax' },
        { id: 'travel', label: 'Travel' },
      ],
    },
    { status: 'answered', response: { actionId: '_submit', values: { choice: ['tax'] } }, outcome: 'Tax' },
  ],
  [{ type: 'quick_replies', title: 'Shall I go on?', options: [{ id: 'yes', label: 'Go on' }] }, { status: 'expired' }],
];

const agents = [
  { id: 'faye', name: 'Faye', avatarSeed: 'faye', avatarHue: 185 as const, avatarUrl: null },
  { id: 'pip', name: 'Pip', avatarSeed: 'pip', avatarHue: 100 as const, avatarUrl: null },
];
const timestamp = '2026-03-14T09:41:00';
const message = {
  kind: 'agent-message',
  timestamp,
  direction: 'outgoing',
  messageId: 'm',
  sourceAgentId: 'otto',
  targetDeliveries: [{ id: 'd', agentId: 'faye', status: 'running' }],
  status: 'in-progress',
  expanded: false,
} as const;
const run = { kind: 'routine-run', timestamp, routineId: 'r', runId: 'run', routineName: 'Weekly report' } as const;
const site = { kind: 'hosted-site', timestamp, action: 'publish', operationId: 'o', siteId: 's', title: 'Menu' } as const;
const send = { kind: 'connector-send', timestamp, platform: 'slack', destinationId: '#invoices' } as const;
const marks: readonly ActionMarker[] = [
  message,
  {
    ...message,
    status: 'completed',
    targetDeliveries: ['faye', 'pip'].map((agentId) => ({ id: agentId, agentId, status: 'completed' })),
  },
  { ...message, direction: 'incoming', sourceAgentId: 'gone', status: 'completed' },
  {
    ...run,
    status: 'needs-attention',
    previousTransitions: [{ status: 'running', timestamp }],
  },
  { ...run, status: 'failed', expanded: false },
  {
    kind: 'routine-run-group',
    timestamp: '2026-03-14T11:20:00',
    routineId: 'r',
    routineName: 'Weekly report',
    runs: [1, 2].map((id) => ({ id: `${id}`, marker: { ...run, status: 'succeeded' } })),
    expanded: false,
  },
  { kind: 'routine', timestamp, action: 'created', routineId: 'r', routineName: 'Weekly report' },
  { kind: 'skill-lifecycle', timestamp, action: 'revised', skillId: 's', revision: 2, skillName: 'Changelog' },
  { ...site, status: 'succeeded', hostname: 'menu.example', url: 'https://menu.example' },
  { ...site, status: 'failed', hostname: null, url: null },
  { kind: 'channel-routing', timestamp, action: 'assigned', agentId: 'pip' },
  { ...send, delivery: 'sent' },
  { ...send, delivery: 'not_sent', code: 'rate_limited', retryAfterSeconds: 30 },
  { ...send, delivery: 'unknown' },
  { kind: 'model-switch', timestamp, reason: 'usage-limit' },
  { kind: 'context-reset', timestamp },
  { kind: 'unavailable', timestamp },
];

const Titled = (props: { title: string; children: JSX.Element }) => (
  <section class="gallery-specimen" data-wide="">
    <h2>{props.title}</h2>
    <div class="gallery-stack" style={{ 'max-width': '600px' }}>
      {props.children}
    </div>
  </section>
);

export default () => (
  <>
    <Titled title="Something to allow">
      <ApprovalCard {...answer} approval={command} approvalMode="ask" alwaysAllow={{ level: 'full', grant: taken }} />
      <ApprovalCard
        {...answer}
        approval={{
          ...command,
          reason: 'Run `for year in…`',
          command: Array.from({ length: 9 }, (_, year) => `for year in 20${10 + year}; do rm -r archive/$year; done`).join('\n'),
        }}
        alwaysAllow={{ level: 'full', grant: taken }}
      />
      <ApprovalCard
        {...answer}
        approval={{ ...command, kind: 'file-change', command: null, reason: null, grantRoot: '/home/mara/Tevu/Shared/invoices' }}
        approvalMode="ask"
        alwaysAllow={{ level: 'auto-edits', grant: taken }}
      />
      <ApprovalCard
        {...answer}
        approval={{
          ...command,
          kind: 'permissions',
          command: null,
          cwd: null,
          permissions: { network: true, fileSystem: { read: ['/etc/hosts'], write: ['/home/mara/Documents'] } },
        }}
        approvalMode="auto-edits"
      />
      <ApprovalCard {...answer} approval={handoff} />
      <ApprovalCard
        {...answer}
        approval={{ ...handoff, delegation: { ...handoff.delegation!, status: 'sent' } }}
        onClose={() => {}}
      />
      <ApprovalCard
        {...answer}
        approval={{
          ...command,
          kind: 'permissions',
          mediaCost: {
            provider: 'google',
            utility: 'text to video',
            model: 'Veo 4',
            options: [{ name: 'Length', value: '8 s' }],
            estimateUsd: 3.2,
            priceCheckedAt: '2026-03-14',
            priceSourceUrl: 'https://example.com',
            agentTodayUsd: 1.5,
            dailyCapUsd: 10,
            askAboveUsd: 0.5,
            reason: 'video',
          },
        }}
        onDontAskMediaBelowThreshold={taken}
      />
    </Titled>
    <Titled title="Questions">
      <QuestionPromptBubble questions={questions} onSubmit={ask} />
      <QuestionPromptBubble
        questions={questions.slice(0, 1)}
        onSubmit={ask}
        onWait={() => {}}
        autoPick={{
          state: 'counting',
          at: new Date(Date.now() + 299_000).toISOString(),
          minutes: 10,
          choices: [{ questionId: 'invoice', label: 'The one from March 11 (recommended)' }],
        }}
      />
      <QuestionPromptBubble questions={questions.slice(1, 2)} onSubmit={ask} />
      <QuestionPromptBubble questions={questions.slice(2)} onSubmit={ask} />
      <AnsweredQuestions
        questions={questions}
        resolution={{
          status: 'answered',
          responses: {
            invoice: { status: 'answered', answers: ['The one from March 11 (recommended)'] },
            reminders: { status: 'skipped' },
            code: { status: 'answered' },
          },
        }}
      />
    </Titled>
    <Titled title="Cards that an agent makes">
      {blocks.map(([spec, state]) => (
        <UiBlockingBlock spec={spec} state={state ?? pending} onRespond={() => {}} onSkip={() => {}} />
      ))}
    </Titled>
    <Titled title="Something to act on">
      <ChatActionCard
        icon={<CalendarClockIcon />}
        eyebrow="Made a routine"
        title="Weekly report"
        openLabel="Open Weekly report"
        onOpen={() => {}}
        status={{ kind: 'done', text: 'Saved' }}
      />
      <ChatActionCard icon={<CalendarClockIcon />} eyebrow="Made a routine" title="Monthly report" onOpen={() => {}} removed />
      <McpSignInChatCard
        config={{ name: 'Linear', url: 'https://mcp.example/sse?token=secret' }}
        signedIn={false}
        onSignIn={() => {}}
        onContinue={() => true}
      />
      <McpSignInChatCard
        config={{ name: 'Linear', url: 'https://mcp.example/sse' }}
        signedIn
        onSignIn={() => {}}
        onContinue={() => true}
      />
      <McpSignInChatCard config={{ name: 'Linear', url: 'mcp.example' }} signedIn onContinue={() => true} />
    </Titled>
    <Titled title="What it did beside talking">
      <div>
        {marks.map((marker) => (
          <ActionMarkerLine
            marker={marker}
            body="New conversation"
            agents={agents}
            onSelectAgent={() => {}}
            onOpenSite={() => {}}
            onToggle={() => {}}
          />
        ))}
      </div>
    </Titled>
  </>
);
