/*
 * Checks the sound rules with a clock set by hand and a play function that only records, so that
 * no test waits for real time. Three tests cover the gaps between sounds, the decoding of stored
 * preferences and the choice of a sound for an agent event. The last one goes through the real
 * playTones. The preference cases share the page's localStorage, which is emptied after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { createAgentEventSounds } from './agent-event-sounds.ts';
import { createSoundPlayer } from './event-sounds.ts';
import { decodeSoundPreferences, readSoundPreferences, type SoundEvent } from './sound-preferences.ts';
import { tonesAtVolume } from './sound-recipes.ts';
import { playTones } from './tones.ts';

afterEach(() => localStorage.clear());

/**
 * Builds a player whose clock stands still until `at` moves it. `starts` is a flat list of pairs,
 * beginning and end in milliseconds.
 */
const playerAt = (doNotDisturb = async () => false) => {
  let now = 0;
  const starts: number[] = [];
  const events = { typing: { enabled: true, sound: 'tick' } };
  const player = createSoundPlayer({
    // Decoding fills in the rest: volume 0.5 and the default choices of the other events.
    preferences: () => decodeSoundPreferences({ events }),
    now: () => now,
    doNotDisturb,
    play: (tones) => {
      const length = Math.max(...tones.map(({ at, duration }) => at + duration)) * 1000;
      starts.push(now, now + length);
      return { stop: () => {} };
    },
  });
  return {
    starts,
    at: (time: number, event: SoundEvent) => {
      now = time;
      return player.play(event);
    },
  };
};

test('five hundred ticks in five seconds stay apart, and none begins while something else is heard', async () => {
  const { starts, at } = playerAt();
  for (let time = 0; time < 5000; time += 10) {
    // The question lasts 480 ms, so ticks are refused from 2000 until about 2480.
    if (time === 2000) await at(time, 'approval');
    await at(time, 'typing');
  }
  const sounds = starts.flatMap((start, index) => (index % 2 === 0 ? [[start, starts[index + 1]!] as const] : []));
  expect(sounds.length).toBeGreaterThan(30);
  for (const [index, [start]] of sounds.entries()) {
    const [before, end] = sounds[index - 1] ?? [-1000, -1000];
    // The approval itself need not wait for a tick; only typing looks at what is still playing.
    if (start === 2000) continue;
    // The 120 ms count between two ticks. After the approval a tick has to wait only for its end.
    expect(start).toBeGreaterThanOrEqual(Math.max(end, before === 2000 ? end : before + 120));
  }
});

test('one event does not repeat itself at once, even after a silence that was asked for', async () => {
  let isQuiet = true;
  const { at } = playerAt(async () => isQuiet);
  // The first call notes its start before it waits for the quiet answer, so the second fails on
  // the 400 ms gap.
  const both = await Promise.all([at(0, 'approval'), at(0, 'approval')]);
  expect(both).toEqual([false, false]);
  isQuiet = false;
  // Refused by the gap alone, although the first attempt was never heard. At 20,000 the quiet
  // answer is older than ten seconds and is asked for anew.
  expect(await at(399, 'approval')).toBe(false);
  expect(await at(20_000, 'approval')).toBe(true);
  expect(await at(20_000, 'error')).toBe(true);
  expect(await at(20_399, 'error')).toBe(false);
});

// The columns are the name, the new record, the old switch and whether taskDone is on. In 'both'
// the new record wins, and its missing taskDone is on by default.
test.each([
  ['nothing', null, null, true],
  ['the switch of an older build', null, 'false', false],
  ['both', '{"volume":7,"events":{"typing":{"enabled":true,"sound":"gong"}}}', 'false', true],
  ['damage', '{"volume"', 'false', true],
])('preferences after %s was stored', (_name, saved, legacy, taskDone) => {
  if (saved !== null) localStorage.setItem('tevu:sounds', saved);
  if (legacy !== null) localStorage.setItem('tevu:completion-sound', legacy);
  const { volume, events } = readSoundPreferences();
  expect(events.taskDone.enabled).toBe(taskDone);
  expect(volume).toBeLessThanOrEqual(1);
  expect(events.typing.sound).toBe('tick');
});

test('a question sounds once, and the end of a turn only when it was the person’s own', () => {
  const heard: string[] = [];
  let inFront = true;
  const hear = createAgentEventSounds({
    notifies: (agentId) => agentId !== 'muted',
    windowInFront: () => inFront,
    // Stands in for the default play, which takes a lock shared by the windows.
    play: (event) => heard.push(event),
  }) as (event: object) => void;
  const prompt = { type: 'prompt', agentId: 'a', turnId: 't', requestId: 1 };
  const failure = { type: 'turn-completed', agentId: 'a', status: 'failed' };
  hear(prompt);
  hear(prompt);
  hear({ ...prompt, agentId: 'muted' });
  hear({ ...failure, origin: 'routine' });
  hear({ ...failure, origin: 'user' });
  hear({ ...failure, origin: 'agent', status: 'completed' });
  hear({ ...failure, origin: 'user', status: 'completed' });
  hear({ ...failure, origin: 'user', status: 'interrupted' });
  inFront = false;
  // A new requestId makes it a new question, and behind other windows it sounds as a notification.
  hear({ ...prompt, requestId: 2 });
  expect(heard).toEqual(['approval', 'error', 'taskDone', 'notification']);
});

test('a sound reaches the audio device, or nothing happens', () => {
  // playTones gives undefined when audio fails, so `?.` covers a machine without a device.
  expect(() => playTones(tonesAtVolume('bell', 0.5))?.stop()).not.toThrow();
});
