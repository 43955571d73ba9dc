import { isSchemeAddress } from '@tevu/contracts/custom-schemes';
import { isDrawable, pictureSize } from '@tevu/contracts/picture-size';
import { createSignal, Match, Show, Switch } from 'solid-js';
import { ImageIcon, ImageOffIcon } from '../../../icon.tsx';
import { useText } from '../../../text.tsx';
import type { Drawing } from '../drawing/drawing.ts';
import { MessageLink } from '../drawing/message-link.tsx';
import { linkFileTarget } from '../files/local-files.ts';
import { Lightbox } from '../lightbox/lightbox.tsx';
import type { FileTarget } from '../message-scope.tsx';
import './message-picture.css';
import { createPictureFile } from './picture-files.ts';
import { isVectorData, isVectorType, loosePicture, VectorPicture } from './vector-picture.tsx';

interface PictureProps {
  readonly address: string;
  readonly description: string;
  readonly on: Drawing;
}

const pictureData = /^data:image\/(?:png|jpeg|gif|webp|avif|svg\+xml)[;,]/i;
/** What is here already is shown at once. */
const isHere = (address: string, on: Drawing): boolean =>
  pictureData.test(address) ||
  isSchemeAddress('attachment', address) ||
  on.attachments.some(({ previewUrl }) => previewUrl === address);
/** Of a file that the message does not hold nobody knows what it is. */
const isVector = (address: string, on: Drawing): boolean => {
  const file = on.attachments.find(({ previewUrl }) => previewUrl === address);
  return file ? isVectorType(file.mimeType) : isVectorData(address) || isSchemeAddress('attachment', address);
};
/** A picture that stands in its own address needs no room there to ask for all the memory of the computer. */
const isTooLarge = (address: string): boolean => {
  if (!pictureData.test(address)) return false;
  const [head = '', ...rest] = address.split(',');
  const content = rest.join(',').replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));
  try {
    const bytes = /;base64$/i.test(head)
      ? Uint8Array.fromBase64(content)
      : Uint8Array.from(content, (sign) => sign.charCodeAt(0));
    return !isDrawable(pictureSize(bytes));
  } catch {
    return true;
  }
};
const hostOf = (address: string): string | undefined => {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  return url?.protocol === 'https:' ? url.host : undefined;
};

const Shown = (props: PictureProps) => {
  const { t } = useText();
  const [isBroken, setBroken] = createSignal(false);
  let picture: HTMLImageElement | undefined;
  return (
    <Show when={!isBroken()} fallback={<Missing description={props.description || t('chat.picture.unavailable')} />}>
      <button
        type="button"
        class="tevu-message-picture"
        data-sound-open=""
        aria-label={t('chat.image.preview', { name: props.description || t('chat.image.attached') })}
        onClick={() => picture && props.on.openPicture(picture)}
      >
        <img
          ref={picture}
          src={props.address}
          alt={props.description}
          referrerpolicy="no-referrer"
          decoding="async"
          onError={() => setBroken(true)}
        />
      </button>
    </Show>
  );
};

/** The only picture that cannot stand among the others. */
const Vector = (props: PictureProps) => {
  const { t } = useText();
  const [isOpen, setOpen] = createSignal(false);
  const name = () => props.description || t('chat.image.attached');
  return (
    <>
      <button
        type="button"
        class="tevu-message-picture"
        data-sound-open=""
        aria-label={t('chat.image.preview', { name: name() })}
        onClick={() => setOpen(true)}
      >
        <VectorPicture address={props.address} description={name()} />
      </button>
      <Show when={isOpen()}>
        <Lightbox opening={{ index: 0, images: [loosePicture(props.address, name(), true)] }} onClose={() => setOpen(false)} />
      </Show>
    </>
  );
};

const Missing = (props: { description: string }) => (
  <span class="tevu-message-picture-card">
    <ImageOffIcon />
    <span>{props.description}</span>
  </span>
);

/**
 * A picture from the web tells its server that the message was read, and whatever the address says. So it comes when the
 * person asks for it.
 */
const Outside = (props: PictureProps & { host: string }) => {
  const { t } = useText();
  const [isWanted, setWanted] = createSignal(false);
  return (
    <Show
      when={isWanted()}
      fallback={
        <button type="button" class="tevu-message-picture-card" title={props.address} onClick={() => setWanted(true)}>
          <ImageIcon />
          <span>
            {props.description || t('chat.picture.load')}
            <small>{t('chat.picture.loadFrom', { host: props.host })}</small>
          </span>
        </button>
      }
    >
      <Shown {...props} />
    </Show>
  );
};

const Here = (props: PictureProps) => {
  const { t } = useText();
  return (
    <Switch fallback={<Shown {...props} />}>
      <Match when={isVector(props.address, props.on)}>
        <Vector {...props} />
      </Match>
      <Match when={isTooLarge(props.address)}>
        <Missing description={props.description || t('chat.picture.unavailable')} />
      </Match>
    </Switch>
  );
};

const File = (props: PictureProps & { file: FileTarget }) => {
  const address = createPictureFile(props.on.scope, () => props.file);
  return (
    <Show when={address()} fallback={<Missing description={props.description || props.file.path} />}>
      {(found) => <Here {...props} address={found()} />}
    </Show>
  );
};

/** A picture that a text places between its words. */
export const MessagePicture = (props: PictureProps) => {
  const words = () => props.description || props.address;
  return (
    <Switch
      fallback={
        <MessageLink address={props.address} on={props.on}>
          {words()}
        </MessageLink>
      }
    >
      <Match when={props.on.isStill}>{words()}</Match>
      <Match when={isHere(props.address, props.on)}>
        <Here {...props} />
      </Match>
      <Match when={hostOf(props.address)}>{(host) => <Outside {...props} host={host()} />}</Match>
      <Match when={linkFileTarget(props.address)}>{(file) => <File {...props} file={file()} />}</Match>
    </Switch>
  );
};
