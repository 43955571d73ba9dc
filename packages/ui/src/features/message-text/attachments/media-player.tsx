import { Match, Switch } from 'solid-js';
import './media-player.css';

export interface MediaFilePreviewProps {
  readonly kind: 'audio' | 'video' | undefined;
  readonly src: string;
  readonly name: string;
  readonly class?: string | undefined;
  readonly preload?: 'none' | 'metadata' | 'auto' | undefined;
  readonly autoplay?: boolean | undefined;
}

/** Plays a sound or a film with the browser's own controls. */
export const MediaFilePreview = (props: MediaFilePreviewProps) => (
  <Switch>
    <Match when={props.kind === 'audio'}>
      {/* biome-ignore lint/a11y/useMediaCaption: nobody wrote captions for a file that came in a chat */}
      <audio
        controls
        class={`tevu-media-player ${props.class ?? ''}`}
        src={props.src}
        aria-label={props.name}
        preload={props.preload}
        autoplay={props.autoplay}
      />
    </Match>
    <Match when={props.kind === 'video'}>
      {/* biome-ignore lint/a11y/useMediaCaption: nobody wrote captions for a file that came in a chat */}
      <video
        controls
        class={`tevu-media-player ${props.class ?? ''}`}
        src={props.src}
        aria-label={props.name}
        preload={props.preload}
        autoplay={props.autoplay}
      />
    </Match>
  </Switch>
);
