/*
 * Lets a person give an agent a face: an uploaded, dropped or pasted picture, or a generated
 * figure with a colour. The three ways to bring a picture meet in `openCrop`, which reads the file
 * and passes it to the crop dialog; what the dialog yields goes to `store`. Figures and colours
 * are saved through the shared agent settings instead. A photo covers the figure, so choosing a
 * figure also removes the photo, and that removal is delayed and can be cancelled under the key of
 * the chat.
 */
import { AVATAR_HUES, type AvatarHue } from '@tevu/contracts/agents';
import { Button } from '@tevu/ui/button.tsx';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { agentColor } from '@tevu/ui/features/avatar/agent-color.ts';
import { sigilCandidateSeeds } from '@tevu/ui/features/avatar/avatar-choices.ts';
import { PencilIcon, RefreshCwIcon, RotateCcwIcon, UploadIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { Popover } from '@tevu/ui/popover.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createMemo, createSignal, For, onCleanup, Show } from 'solid-js';
import { chatKey } from '../../../conversation/model/chat-target.ts';
import { useChatView } from '../../../conversation/timeline/chat-view.ts';
import { useAgents } from '../../../workspace/agents-context.tsx';
import { AvatarCropDialog } from '../../avatars/avatar-crop-dialog.tsx';
import { createAvatarDropTarget } from '../../avatars/avatar-drop-target.ts';
import { AVATAR_SOURCE_TYPES } from '../../avatars/avatar-files.ts';
import { cancelPhotoRemoval, isPhotoHidden, removePhotoLater } from '../../avatars/avatar-removal.ts';
import { type AvatarSource, avatarFailureText, loadAvatarSource } from '../../avatars/normalize-avatar.ts';
import type { RenderedAvatar } from '../../avatars/render-avatar.ts';
import { useAgentSettings } from '../agent-settings.ts';
import './avatar-setting.css';

/** The agent's face: a photo, or a figure in a colour. */
export const AvatarSetting = () => {
  const { t } = useText();
  const { target } = useChatView();
  const { setAgentAvatar } = useAgents();
  const { agent, avatarHue, avatarSeed } = useAgentSettings();
  const [isOpen, setOpen] = createSignal(false);
  const [source, setSource] = createSignal<AvatarSource | null>(null);
  const [error, setError] = createSignal<string | null>(null);
  // What the row of faces is built from, kept apart from the chosen seed. Picking a face changes
  // `avatarSeed` but not this, so the faces stay in their places under the pointer.
  const [faces, setFaces] = createSignal({ first: agent.avatarSeed, batch: 0 });
  let chooser!: HTMLInputElement;

  const key = chatKey(target);
  // A photo that waits for its removal counts as gone here, though the agent still has its URL.
  // The figure, the button labels and the pressed state all follow this and not `agent.avatarUrl`.
  const photo = (): string | null => (isPhotoHidden(key) ? null : agent.avatarUrl);
  const candidates = createMemo(() => sigilCandidateSeeds(agent.id, faces().first, faces().batch));

  // Numbers the reads of files, so that only the latest may change what is shown. If file 1 is
  // slow and file 2 is chosen meanwhile, `reads` is 2 and the end of read 1, good or bad, is
  // dropped. The cleanup raises it too, so nothing opens after the component has gone.
  let reads = 0;
  onCleanup(() => {
    reads += 1;
  });
  const openCrop = async (file: File | undefined): Promise<void> => {
    // A file input tells of a change only when its value differs. Emptying it lets the same file
    // be chosen twice in a row, for instance after the crop was cancelled. The file was taken from
    // the input before this.
    chooser.value = '';
    if (!file) return;
    reads += 1;
    const mine = reads;
    setError(null);
    try {
      const read = await loadAvatarSource(file);
      if (mine !== reads) return;
      // The popover closes before the dialog gets its picture, so the two are not open together.
      setOpen(false);
      setSource(read);
    } catch (failure) {
      if (mine !== reads) return;
      setError(avatarFailureText(failure, t('agentSettings.avatar.processFailed')));
      // The message is drawn inside the popover, and a file can be dropped on the trigger while
      // that is closed. Without this the failure would stay unseen.
      setOpen(true);
    }
  };
  const store = async ({ image }: RenderedAvatar): Promise<void> => {
    // The photo that waits for its removal is replaced now.
    cancelPhotoRemoval(key);
    // The waiting removal is cancelled before this call, or it could come due afterwards and take
    // away the new picture. A rejection goes on to the dialog, which was given `store` as its
    // `onApply`.
    await setAgentAvatar(agent.id, image);
  };
  const remove = (): void => {
    setError(null);
    // The key ties this removal to `isPhotoHidden` and `cancelPhotoRemoval`. A failure is told in
    // a toast and not in `error`, since the popover may be closed by the time the removal runs.
    void removePhotoLater(
      key,
      () => setAgentAvatar(agent.id, null),
      (failure) => toast.error(t('agentSettings.avatar.saveFailed'), { error: failure }),
    );
  };
  const chooseFace = (seed: string): void => {
    // The seed in use is not saved again, but the steps after it still run: with a photo on show,
    // a click on the current figure changes no seed and just removes the photo.
    if (seed !== avatarSeed.value()) avatarSeed.change(seed);
    // A photo would hide the face that was just chosen.
    if (photo() !== null) remove();
  };
  // One target serves both the trigger and the photo part of the panel, so a file held over either
  // marks the trigger.
  const drop = createAvatarDropTarget({ onFile: (file) => void openCrop(file) });
  const paste = (event: ClipboardEvent): void => {
    // Pasted text carries no files and falls through untouched. Of several files the first image
    // is taken.
    const file = [...(event.clipboardData?.files ?? [])].find(({ type }) => type.startsWith('image/'));
    // The listener hears every paste in the window, so it must step aside unless the popover is
    // open and no picture is being cropped.
    if (!file || !isOpen() || source() !== null) return;
    event.preventDefault();
    // Keeps the picture from also landing in the field that has the focus.
    event.stopPropagation();
    void openCrop(file);
  };
  // In the capture phase the window hears the paste before the elements inside it, which is what
  // lets `paste` stop it in time. The removal must name the same phase, or the listener would
  // stay.
  addEventListener('paste', paste, { capture: true });
  onCleanup(() => removeEventListener('paste', paste, { capture: true }));

  // One colour to choose; null stands for the automatic one and shows a letter. The swatch is
  // worked out from the current seed, so it follows when another face is chosen. `color` is not
  // taken apart, because Solid tracks props only when they are read from their object.
  const Color = (color: { readonly hue: AvatarHue | null }) => (
    <button
      type="button"
      class="avatar-setting-color"
      data-sound-select=""
      aria-pressed={avatarHue.value() === color.hue}
      aria-label={
        color.hue === null
          ? t('agentSettings.avatar.autoColor')
          : t('agentSettings.avatar.hueColor', { hue: t(`avatar.hue.${color.hue}`) })
      }
      style={{ '--color': agentColor({ avatarSeed: avatarSeed.value(), avatarHue: color.hue }) }}
      onClick={() => avatarHue.change(color.hue)}
    >
      <Show when={color.hue === null}>{t('agentSettings.avatar.autoInitial')}</Show>
    </button>
  );

  return (
    <>
      <Popover
        open={isOpen()}
        onOpenChange={(open) => {
          // Each opening starts again from the face in use, whatever batch was on show before.
          if (open) setFaces({ first: avatarSeed.value(), batch: 0 });
          setOpen(open);
        }}
        placement="bottom-start"
      >
        <Popover.Trigger
          class="avatar-setting"
          aria-label={t('agentSettings.avatar.change')}
          data-drop={drop.active() ? '' : undefined}
          {...drop.handlers}
        >
          <AgentAvatar
            seed={avatarSeed.value()}
            hue={avatarHue.value()}
            url={photo()}
            motion="always"
            style={{ '--agent-avatar-size': '56px' }}
          />
          <span class="avatar-setting-badge">
            <Show when={drop.active()} fallback={<PencilIcon size="xs" />}>
              <UploadIcon size="xs" />
            </Show>
          </span>
        </Popover.Trigger>
        <Popover.Content class="avatar-setting-panel">
          <Popover.Title class="tevu-visually-hidden">{t('agentSettings.avatar.change')}</Popover.Title>
          <div class="avatar-setting-photo" {...drop.handlers}>
            <Button variant="secondary" size="sm" onClick={() => chooser.click()}>
              <UploadIcon />
              {t(photo() === null ? 'agentSettings.avatar.uploadImage' : 'agentSettings.avatar.replaceImage')}
            </Button>
            <Show when={photo() !== null}>
              <Button variant="ghost" size="sm" onClick={remove}>
                {t('avatar.remove')}
              </Button>
            </Show>
          </div>
          <Show when={error()}>
            <p class="avatar-setting-error" role="alert">
              {error()}
            </p>
          </Show>
          <div class="avatar-setting-heading">
            <span>{t('agentSettings.avatar.generatedFace')}</span>
            <Show when={avatarSeed.value() !== agent.id}>
              <IconButton
                size="icon-sm"
                label={t('agentSettings.avatar.resetToId')}
                onClick={() => {
                  // The agent's id is the seed to return to. The row has to be set here as well,
                  // since `chooseFace` leaves it as it is.
                  setFaces({ first: agent.id, batch: 0 });
                  chooseFace(agent.id);
                }}
              >
                <RotateCcwIcon />
              </IconButton>
            </Show>
            <IconButton
              size="icon-sm"
              label={t('agentSettings.avatar.newSet')}
              onClick={() => setFaces(({ batch }) => ({ first: avatarSeed.value(), batch: batch + 1 }))}
            >
              <RefreshCwIcon />
            </IconButton>
          </div>
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would draw a frame */}
          <div class="avatar-setting-faces" role="group" aria-label={t('agentSettings.avatar.faces')}>
            <For each={candidates()}>
              {(seed, place) => {
                // While a photo is on show no face counts as chosen, even the one whose seed is
                // stored.
                const isChosen = (): boolean => photo() === null && avatarSeed.value() === seed;
                return (
                  <button
                    type="button"
                    class="avatar-setting-face"
                    data-sound-select=""
                    aria-pressed={isChosen()}
                    aria-label={
                      isChosen() ? t('agentSettings.avatar.selected') : t('agentSettings.avatar.option', { number: place() + 1 })
                    }
                    onClick={() => chooseFace(seed)}
                  >
                    <AgentAvatar seed={seed} hue={avatarHue.value()} url={null} style={{ '--agent-avatar-size': '36px' }} />
                  </button>
                );
              }}
            </For>
          </div>
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would draw a frame */}
          <div class="avatar-setting-colors" role="group" aria-label={t('agentSettings.avatar.colorLabel')}>
            <Color hue={null} />
            <For each={AVATAR_HUES}>{(hue) => <Color hue={hue} />}</For>
          </div>
        </Popover.Content>
      </Popover>
      <input
        ref={chooser}
        type="file"
        hidden
        accept={AVATAR_SOURCE_TYPES}
        onChange={({ currentTarget }) => void openCrop(currentTarget.files?.[0])}
      />
      <AvatarCropDialog source={source()} onClose={() => setSource(null)} onApply={store} />
    </>
  );
};
