/*
 * Connects one agent's chat to the composer view. The draft, the queue edit and the imports live
 * in `useComposers`, the running turn in `useTurns` and the model choice with the agent; this code
 * turns them into props and hands events back. A send first waits for a model change that is still
 * being saved, then goes to `composers.submit`. The target of the chat is fixed when the component
 * is made, so another agent needs a new instance.
 */
import { type AttachmentSupport, attachmentPickerExtensions } from '@tevu/contracts/ipc-attachments';
import type { AgentPhase } from '@tevu/contracts/provider-status';
import {
  TEAM_ANY_FILE_ATTACHMENTS_CAPABILITY,
  TEAM_EML_ATTACHMENTS_CAPABILITY,
  TEAM_MEDIA_ATTACHMENTS_CAPABILITY,
  TEAM_MP4_ATTACHMENTS_CAPABILITY,
  TEAM_SVG_ATTACHMENTS_CAPABILITY,
  TEAM_ZIP_ATTACHMENTS_CAPABILITY,
} from '@tevu/contracts/server-capabilities';
import { useMessageScope } from '@tevu/ui/features/message-text/message-scope.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createMemo, createSignal, onMount, Show } from 'solid-js';
import { conversationPort, providersPort } from '../../ports.ts';
import { ProviderModelPicker } from '../agents/picker/provider-model-picker.tsx';
import { useConversation } from '../conversation/conversation-context.tsx';
import type { AgentProfile } from '../conversation/model/agent-profile.ts';
import { threadKey } from '../conversation/model/keys.ts';
import { useTurns } from '../conversation/turns-context.tsx';
import { serverSupportsCapability } from '../servers/server-capabilities.ts';
import { useServers } from '../servers/servers-context.tsx';
import { useSettings } from '../settings/settings-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import { ChatNotices } from './chat-notices.tsx';
import './composer.css';
import { agentChat, rightsIn } from '../conversation/model/chat-target.ts';
import { composerPickerPlace } from './composer-picker-place.ts';
import { type ComposerReply, ComposerView } from './composer-view.tsx';
import { useComposers } from './composers-context.tsx';
import { contextUsageOf } from './context-usage/context-usage.ts';
import { ContextUsageMeter } from './context-usage/context-usage-meter.tsx';
import { keepToastsAbove } from './dock/toast-space.ts';
import type { ComposerEditorHandle } from './editor/composer-editor.tsx';
import { ComposerNoticeLive } from './notices/notice-live.tsx';
import { QueuePanel } from './queue/queue-panel.tsx';

/** Which files a host takes, as it tells in its capabilities. */
const SUPPORT: Readonly<Record<keyof AttachmentSupport, string>> = {
  eml: TEAM_EML_ATTACHMENTS_CAPABILITY,
  media: TEAM_MEDIA_ATTACHMENTS_CAPABILITY,
  zip: TEAM_ZIP_ATTACHMENTS_CAPABILITY,
  mp4: TEAM_MP4_ATTACHMENTS_CAPABILITY,
  svg: TEAM_SVG_ATTACHMENTS_CAPABILITY,
  anyFile: TEAM_ANY_FILE_ATTACHMENTS_CAPABILITY,
};

/**
 * Any phase not listed here lets a person send, and a status that is not known yet counts as
 * `ready`.
 */
const UNREADY: readonly AgentPhase[] = ['blocked', 'stopped'];

const AgentComposer = (props: { agent: AgentProfile }) => {
  const { t } = useText();
  const composers = useComposers();
  const turns = useTurns();
  const scope = useMessageScope();
  const { chat } = useConversation();
  const { generalSettings } = useSettings();
  const { activeServer, activeServerId } = useServers();
  const { agentList, agentStatus, modelOptions, updateAgent } = useAgents();
  // Read once and not tracked, so drafts, sends and errors stay with this server and agent for the
  // life of the component. A server must be active when it is made.
  const target = agentChat(activeServerId()!, props.agent.id);
  const draft = () => composers.draftOf(target);
  let wrap!: HTMLDivElement;
  // Does nothing until the model picker hands over its own function through `opener`. The notices
  // are built before the picker, so they call this variable through an arrow; passed directly,
  // they would keep the empty function.
  let openModels = (): void => {};

  // What the agent does.
  const isWorking = (): boolean => (turns.activeTurns[target.id] ?? turns.startingMessage(target.id)) !== undefined;
  // The agent's own mode wins over the general one, and neither matters while the agent is idle.
  // With no mode on the agent and `queue` in the settings, a message is queued during a turn and
  // sent plainly after it.
  const isForQueue = (): boolean => isWorking() && (props.agent.busyMessageMode ?? generalSettings().busyMessageMode) === 'queue';
  // The key includes the thread, so the context meter and the suggestion move to other entries as
  // soon as the agent has another thread.
  const thread = (): string => threadKey(target.id, props.agent.threadId);
  const contextUsage = createMemo(() => contextUsageOf(turns.contextStates[thread()]));

  // The words.
  const reply = createMemo((): ComposerReply | null => {
    const id = draft().replyToMessageId;
    if (id === null) return null;
    const { messages, references } = chat(target.id);
    // A reply may point to a message outside the rows at hand, so `references` is asked next. If
    // neither has it, the reply still shows, with the agent's name and an empty text.
    const message = messages.find((row) => row.id === id) ?? references[id];
    return {
      label: message?.author === 'you' ? t('composer.reply.toYou') : t('composer.reply.toAgent', { name: props.agent.name }),
      text: message?.body ?? '',
      attachments: message?.attachments,
    };
  });
  /** Nobody could take a message. A program that is only starting finds it waiting. */
  const isUnready = (): boolean => UNREADY.includes(agentStatus()?.phase ?? 'ready');
  // Only the provider this agent uses counts; another outdated one does not block it. The
  // comparison with `true` turns a missing status or list into false.
  const isOutdated = (): boolean =>
    agentStatus()?.providers?.some(({ id, state }) => id === props.agent.provider && state === 'outdated') === true;
  // An expression in the view would be made anew whenever a key reads it.
  const isBlocked = (): boolean => (isUnready() || isOutdated()) && composers.queueEditOf(target) === null;
  // The order decides. An unready agent on a server that is not remote, or with no server at all,
  // asks for the setup of the program. On a remote one the text depends on whether the host is
  // online. Only then do the texts for a message or a reply apply.
  const placeholder = (): string => {
    const server = activeServer();
    if (isUnready() && server?.kind !== 'remote') return t('composer.placeholder.cliSetup');
    if (isUnready())
      return t(server?.state === 'online' ? 'composer.placeholder.hostSetup' : 'composer.placeholder.noConnection');
    return draft().replyToMessageId === null
      ? t('composer.placeholder.message', { name: props.agent.name })
      : t('composer.placeholder.reply');
  };
  const others = createMemo(() => agentList().filter(({ id }) => id !== target.id));
  // Turns the host's capabilities into the filter of the file dialog: `pdf` and `zip` would give
  // `.pdf,.zip`. Without a list of extensions the result is undefined, not an empty string.
  const accept = (): string | undefined => {
    const support = Object.fromEntries(
      Object.entries(SUPPORT).map(([kind, capability]) => [kind, serverSupportsCapability(activeServer(), capability)]),
    ) as Record<keyof AttachmentSupport, boolean>;
    return attachmentPickerExtensions(support)
      ?.map((extension) => `.${extension}`)
      .join(',');
  };

  // What it runs on. A message waits for the choice that was made before it.
  const [choice, setChoice] = createSignal<Promise<void> | null>(null);
  // Keeps the promise itself in `choice`, not the caught copy, so that `send` can still see a
  // failure.
  const change = (changes: Parameters<typeof updateAgent>[1]): void => {
    const saving = updateAgent(target.id, changes);
    setChoice(saving);
    // Only the latest change may clear the signal. If A is followed by B and A settles first,
    // `latest` is B and stays, so a send still waits for B. The empty catch keeps a failed save
    // from surfacing as an unhandled rejection on this chain.
    saving.catch(() => {}).finally(() => setChoice((latest) => (latest === saving ? null : latest)));
  };
  // A failed change ends the send before `submit`, so the words stay in the field and do not run
  // on a model that was not chosen.
  const send = async (): Promise<void> => {
    const saving = choice();
    // Its failure stands above the composer already.
    if (
      saving &&
      !(await saving.then(
        () => true,
        () => false,
      ))
    )
      return;
    // `isForQueue` is read after the wait, so a turn that began or ended meanwhile counts.
    composers.submit(target, isForQueue());
  };

  // `wrap` is set while the view is built, so it may be used only from here on.
  onMount(() => keepToastsAbove(wrap));
  const open = ({ focus, insertText }: ComposerEditorHandle): void => {
    const composer = { element: wrap, target, focus, insertText };
    composers.open.add(composer);
    // Runs again when the drafts have loaded, since focus is not offered before that. The pane is
    // looked up in the DOM, which is not tracked. A composer outside any pane finds no match and
    // may take the focus.
    createEffect(() => {
      const isBeside = wrap.closest('[data-pane-id]:not(.split-pane-focused)') !== null;
      if (composers.areLoaded() && !isBeside) composers.open.offerFocus(composer);
    });
  };

  // Two props come from the queue edit: `isBusy` is true while its save runs, `isSaving` for as
  // long as there is an edit that is not lost. Comparing with `false` matters, because without an
  // edit `isLost` is undefined.
  return (
    <div class="composer-wrap" ref={wrap}>
      <ComposerNoticeLive>
        <ChatNotices target={target} onChooseModel={() => openModels()} />
      </ComposerNoticeLive>
      <QueuePanel target={target} />
      <ComposerView
        draft={draft()}
        rights={rightsIn(target)}
        onDraftChange={(changed) => composers.changeDraft(target, changed)}
        offered={{
          // A getter reads the list at each access, so the agents stay current without a new
          // `offered` object.
          get agents() {
            return others();
          },
          skills: [],
          mcpServers: [],
        }}
        label={t('composer.label', { name: props.agent.name })}
        placeholder={placeholder()}
        sendShortcut={generalSettings().sendShortcut}
        reply={reply()}
        isDisabled={!composers.areLoaded()}
        isBlocked={isBlocked()}
        isBusy={composers.queueEditOf(target)?.isSaving === true}
        isImporting={composers.isImporting(target)}
        isSaving={composers.queueEditOf(target)?.isLost === false}
        onStop={isWorking() ? () => void turns.stopActiveTurn(target.id) : undefined}
        onSend={() => void send()}
        onImportFiles={async (files) => composers.attach(target, await composers.importFiles(target, files))}
        accept={accept()}
        suggestion={turns.nextStepSuggestions[thread()]?.text}
        onDismissSuggestion={() => turns.dismissNextStepSuggestion(target.id, props.agent.threadId ?? '')}
        onOpenQuote={scope.onOpenQuote}
        onOpenFile={scope.onPreviewAttachment}
        handle={open}
        start={
          <ProviderModelPicker
            look="chip"
            opener={(open) => {
              openModels = open;
            }}
            place={(chip) => {
              // Measured when the picker asks, since the composer may have moved or grown. These
              // boxes are relative to the viewport, as `innerWidth` is.
              const composer = wrap.getBoundingClientRect();
              const field = wrap.querySelector('.composer-dock')?.getBoundingClientRect() ?? chip;
              return composerPickerPlace(chip, composer, field, innerWidth);
            }}
            provider={props.agent.provider}
            model={props.agent.model}
            providerAccountId={props.agent.providerAccountId}
            reasoningEffort={props.agent.reasoningEffort}
            fastMode={props.agent.fastMode}
            modelOptions={modelOptions() ?? []}
            agentStatus={agentStatus()}
            onChange={(model, provider, providerAccountId) =>
              change({ model, provider, providerAccountId: providerAccountId ?? null })
            }
            onReasoningEffortChange={(reasoningEffort) => change({ reasoningEffort })}
            onConnectProvider={(provider) => providersPort().connectProvider(provider)}
            onFastModeChange={(fastMode) => change({ fastMode })}
          />
        }
        end={
          <Show when={contextUsage()}>
            {(usage) => (
              <ContextUsageMeter
                usage={usage()}
                newChat={{
                  agent: props.agent,
                  start: () => conversationPort().agent.clearAgentContext(target.id, target.serverId),
                }}
              />
            )}
          </Show>
        }
      />
    </div>
  );
};

/** Where a person writes to an agent: what there is to know, the messages that wait, and the field. As wide as its place. */
export const Composer = (props: { agentId: string }) => {
  const { agentOf } = useAgents();
  // `keyed` builds a new `AgentComposer` when the record changes, which the fixed `target` inside
  // relies on. An unknown id shows nothing.
  return (
    <Show when={agentOf(props.agentId)} keyed>
      {/* An agent is the same record for as long as it is there. */}
      {(agent) => <AgentComposer agent={agent} />}
    </Show>
  );
};
