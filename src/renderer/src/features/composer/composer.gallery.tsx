/*
 * Renders the composer and the parts around it as a page of specimens, fed with records made up
 * here. Small builders give complete records, and the default export lays the specimens out under
 * titles. `Stage` keeps its draft and `Queue` its rows in signals of their own, so typing, sending
 * or reordering changes only that specimen, while the handlers in the layout do nothing. Plain ids
 * tie the records together: a tag in the sample text finds its file or agent only while both use
 * the same id.
 */
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { serializeAttachmentReference, serializeChatTagReference } from '@tevu/contracts/message-markers';
import type { QueueDelivery } from '@tevu/contracts/queue';
import type { InstalledSkill } from '@tevu/contracts/skills';
import { Button } from '@tevu/ui/button.tsx';
import { conversationRights } from '@tevu/ui/features/conversation/conversation-rights.ts';
import { createSignal, type JSX } from 'solid-js';
import { ComposerView, type ComposerViewProps } from './composer-view.tsx';
import type { ContextUsage } from './context-usage/context-usage.ts';
import { ContextUsageBar } from './context-usage/context-usage-bar.tsx';
import { ContextUsageMeter } from './context-usage/context-usage-meter.tsx';
import { type ComposerDraft, EMPTY_DRAFT } from './draft.ts';
import {
  ComposerErrorBanner,
  ComposerUpdateNotice,
  ComposerUsageLimitNotice,
  ProviderNotice,
  QueueEditNotice,
} from './notices/composer-notices.tsx';
import { ModelLinkNotice } from './notices/model-link-notice.tsx';
import { mentionOptions } from './picker/mention-options.ts';
import { MentionPicker } from './picker/mention-picker.tsx';
import { QueueList } from './queue/queue-list.tsx';

/**
 * The name doubles as the id, so two files with one name share an id unless `more` gives another.
 * `more` is spread last and wins over these defaults.
 */
const file = (name: string, size: number, more: Partial<AttachmentSummary> = {}): AttachmentSummary => ({
  id: name,
  name,
  size,
  kind: 'file',
  mimeType: 'text/plain',
  previewKind: 'text',
  previewUrl: null,
  ...more,
});
/**
 * The encoding is needed because the drawing contains `#`, in its colours and in `url(#g)`. Left
 * bare in a data URL, the first `#` would begin the fragment and cut the picture off there.
 */
const drawing = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="320" height="200"><defs><linearGradient id="g" x2="1" y2="1"><stop stop-color="#355c7d"/><stop offset="1" stop-color="#f67280"/></linearGradient></defs><rect width="100%" height="100%" fill="url(#g)"/></svg>',
)}`;
const picture = file('Harbour.png', 184_000, { kind: 'image', previewKind: 'image', previewUrl: drawing });
const log = file('export-0314.log', 84_000);
const sheet = file('invoices-march.csv', 1_240_000);

const agent = (id: string, name: string, description: string, avatarHue: 0 | 100 | 185 | 280) => ({
  id,
  name,
  title: '',
  description,
  avatarSeed: id,
  avatarHue,
  avatarUrl: null,
});
/**
 * The first entry is also the agent of the `newChat` sample, read as `agents[0]!`, so the list
 * must not become empty.
 */
const agents = [
  agent('faye', 'Faye', 'Writes the release notes', 185),
  agent('pip', 'Pip', 'Pays invoices', 100),
  agent('iris', 'Iris', 'Books trips', 280),
];
const skill: InstalledSkill = {
  skillId: 'changelog',
  slug: 'changelog',
  name: 'Changelog',
  installedVersion: 1,
  availableVersion: 1,
  state: 'installed',
  description: 'Turns commits into notes that people read',
};
const offered = { agents, skills: [skill], mcpServers: [{ id: 'linear', name: 'Linear', enabled: true }] };

/**
 * Both ids come from the position, so positions have to differ: `Queue` finds its rows by id. A
 * reorder moves the rows but leaves each `position` as it was made.
 */
const delivery = (position: number, text: string, more: Partial<QueueDelivery> = {}): QueueDelivery => ({
  id: `delivery-${position}`,
  messageId: `message-${position}`,
  recipientAgentId: 'otto',
  sender: { kind: 'user' },
  text,
  attachments: [],
  replyToMessageId: null,
  status: 'queued',
  position,
  turnId: null,
  error: null,
  createdAt: '2025-03-14T09:41:00.000Z',
  ...more,
});

/**
 * These figures agree with one another, so change them together. The categories add up to the used
 * tokens, 9,000 + 21,000 + 6,000 + 106,000 = 142,000, about 52% of the window. The threshold of
 * 0.85 lies at 231,200 tokens, just above the 231,000 at which the last compaction began.
 */
const usage: ContextUsage = {
  usedTokens: 142_000,
  windowTokens: 272_000,
  nativeManaged: false,
  autoCompactAt: 0.85,
  isCompacting: false,
  lastCompaction: { beforeTokens: 231_000, afterTokens: 38_000 },
  categories: [
    { category: 'system', tokens: 9000 },
    { category: 'tools', tokens: 21_000 },
    { category: 'skills', tokens: 6000 },
    { category: 'messages', tokens: 106_000 },
  ],
};

/**
 * `text` and `files` seed the draft once, when the specimen is made; later changes to them do not
 * reach it. The props are spread onto `ComposerView` after the defaults, so a specimen can replace
 * any default, such as `onSend` or `start`.
 */
const Stage = (props: Partial<ComposerViewProps> & { text?: string; files?: AttachmentSummary[]; above?: JSX.Element }) => {
  const [draft, setDraft] = createSignal<ComposerDraft>({
    ...EMPTY_DRAFT,
    text: props.text ?? '',
    attachments: props.files ?? [],
  });
  return (
    <div class="composer-wrap" style={{ 'max-width': '732px' }}>
      {props.above}
      <ComposerView
        rights={conversationRights('agent')}
        draft={draft()}
        onDraftChange={setDraft}
        offered={offered}
        label="Message to Otto"
        placeholder="Message Otto"
        sendShortcut="enter"
        onSend={() => setDraft(EMPTY_DRAFT)}
        onImportFiles={async (files) => {
          // Only the name and the size are read, so a chosen picture turns into a text file here
          // as well.
          const attachments = files.map(({ name, size }) => file(name, size));
          setDraft((current) => ({ ...current, attachments: [...current.attachments, ...attachments] }));
          return attachments;
        }}
        start={
          <Button variant="ghost">
            GPT-5 <span style={{ color: 'var(--tevu-text-dim)' }}>High</span>
          </Button>
        }
        {...props}
      />
    </div>
  );
};

const Queue = () => {
  const [waiting, setWaiting] = createSignal([
    delivery(1, 'Then tell Faye what changed, for the release notes'),
    delivery(2, 'Check whether the tax report has the same problem'),
    delivery(3, 'Compare it with the numbers of last year', { attachments: [sheet] }),
    delivery(4, 'This is how it should look', { attachments: [picture], steerFallback: 'provider-unsupported' }),
  ]);
  // Steering and cancelling both just remove the row. Reordering rebuilds the list from the ids it
  // gets: `delivery-2, delivery-1` would leave those two in that order and drop the rest, so the
  // ids must name every row that is to stay. An id without a row adds nothing, because `flatMap`
  // flattens the empty array away.
  return (
    <QueueList
      deliveries={waiting()}
      nameOf={() => undefined}
      canSteer
      onSteer={(id) => setWaiting((all) => all.filter((one) => one.id !== id))}
      onEdit={() => {}}
      onCancel={(id) => setWaiting((all) => all.filter((one) => one.id !== id))}
      onReorder={(ids) => setWaiting((all) => ids.flatMap((id) => all.find((one) => one.id === id) ?? []))}
    />
  );
};

const Titled = (props: { title: string; children: JSX.Element }) => (
  <section class="gallery-specimen" data-wide="">
    <h2>{props.title}</h2>
    {props.children}
  </section>
);

/**
 * In the long sample text Faye, Changelog and two files match records by id, while the agent id
 * `gone` is in no list. The copied picture gets the id `other`, since the spread would otherwise
 * leave two files with the id `Harbour.png`. The picker is pinned to the bottom of a box of fixed
 * height, so it grows upwards inside its specimen.
 */
export default () => (
  <>
    <Titled title="Empty, and while the agent works">
      <Stage />
      <Stage
        above={<Queue />}
        onStop={() => {}}
        end={<ContextUsageMeter usage={usage} newChat={{ agent: agents[0]!, start: async () => {} }} />}
      />
    </Titled>
    <Titled title="Words with tokens, and files above them">
      <Stage
        reply={{
          label: 'Reply to Otto',
          text: 'The export asks the database for line items once per invoice. Last night that was 18,240 queries.',
        }}
        text={`Ask ${serializeChatTagReference('agent', 'Faye', 'faye')} to use ${serializeChatTagReference('skill', 'Changelog', 'changelog')} on ${serializeAttachmentReference('export-0314.log', 'export-0314.log')} and this picture ${serializeAttachmentReference('Harbour.png', 'Harbour.png')}. ${serializeChatTagReference('agent', 'Gus', 'gone')} knows more.\n\n${serializeChatTagReference('quote', 'Memory rises a little, because a whole batch is read at once', 'message-1')}\n\n1. First the notes\n2. then the numbers`}
        files={[log, picture, sheet, { ...picture, id: 'other', name: 'Tower.png' }]}
      />
      <Stage suggestion="Publish the branch, so that the tests run on it" isImporting />
    </Titled>
    <Titled title="What an at sign may mean">
      <div style={{ position: 'relative', height: '148px', 'max-width': '732px' }}>
        <div style={{ position: 'absolute', right: '0', bottom: '0', left: '0' }}>
          <MentionPicker
            id="stage-picker"
            active={1}
            options={mentionOptions({ trigger: '@', query: '' }, { ...offered, attachments: [log] })}
            onChoose={() => {}}
          />
        </div>
      </div>
    </Titled>
    <Titled title="Notices">
      <div class="composer-notices" style={{ 'max-width': '732px' }}>
        <QueueEditNotice isLost={false} isBusy={false} onCancel={() => {}} />
        <QueueEditNotice isLost isBusy={false} onCancel={() => {}} />
        <ProviderNotice message="Sign in to Codex." onConnect={() => {}} />
        <ModelLinkNotice
          link={{
            phase: 'failed',
            layer: 'model',
            subject: 'Codex',
            reason: 'network',
            reference: null,
            actions: ['retry', 'change-model'],
          }}
          onAct={() => {}}
        />
        <ComposerUpdateNotice provider="codex" onUpdate={async () => {}} />
        <ComposerUsageLimitNotice provider="claude" resetsAt={null} onDismiss={() => {}} />
        <ComposerErrorBanner
          message={'The model server did not answer.\nRequest timed out after 60 seconds.'}
          reference="http/504"
          action={
            <Button variant="secondary" size="sm">
              Retry
            </Button>
          }
          onDismiss={() => {}}
        />
      </div>
    </Titled>
    <Titled title="What fills the context">
      <div style={{ width: '240px' }}>
        <ContextUsageBar usage={usage} />
      </div>
    </Titled>
  </>
);
