import { createSignal, For } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { AgentAvatar, type AvatarMood } from './agent-avatar.tsx';

let unmount = (): void => {};
afterEach(() => unmount());

test('twelve faces live at once, those first whose agents need their person', async () => {
  const moods = [...Array<AvatarMood>(12).fill('idle'), 'waiting', 'working', 'asleep'] as const;
  const [shown, setShown] = createSignal<readonly AvatarMood[]>(moods);
  unmount = render(
    () => <For each={shown()}>{(mood, index) => <AgentAvatar seed={`face-${index()}`} mood={mood} live />}</For>,
    document.body,
  );
  const living = () => Array.from(document.querySelectorAll<HTMLElement>('[data-live]'), ({ dataset }) => dataset.mood);
  await vi.waitFor(() => expect(living()).toEqual([...Array(10).fill('idle'), 'waiting', 'working']));
  // Whoever leaves makes room.
  setShown(moods.slice(3));
  await vi.waitFor(() => expect(living()).toEqual(moods.slice(3)));
});

test('a photo that does not load gives way to the drawn face, and the next one is tried', async () => {
  const photo = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"/>';
  const [url, setUrl] = createSignal('data:image/png,broken');
  unmount = render(() => <AgentAvatar seed="agent" url={url()} />, document.body);
  await vi.waitFor(() => expect(document.querySelector('.agent-avatar svg')).not.toBeNull());
  setUrl(photo);
  await vi.waitFor(() => expect(document.querySelector('img')?.naturalWidth).toBe(8));
});
