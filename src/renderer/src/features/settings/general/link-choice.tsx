/*
 * Lets the person choose what opens links: the usual program, a listed browser or a command
 * written by hand. A listed browser and a written command are saved alike, as a target of kind
 * 'app' with a path, so the select finds its option by comparing the saved path with the list. The
 * saved target and the list are fetched side by side on mount, and either may arrive first.
 */
import type { ExternalLinkBrowsers, ExternalLinkTarget } from '@tevu/contracts/external-links';
import { Input } from '@tevu/ui/input.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createSignal, onMount, Show } from 'solid-js';
import { optimisticChoice } from '../../../optimistic-choice.ts';
import { appPort } from '../../../ports.ts';
import { SettingsRow, SettingsSelect } from '../screen/settings-rows.tsx';
import { GENERAL_ROWS } from './general-rows.ts';

/**
 * Both stand among browser paths in one list of options, so they must differ from every path.
 */
const USUAL = 'default';
const OTHER = 'other';

/** Which program opens the links of chats. Where the system does not tell which browsers there are, the person writes the command. */
export const LinkChoice = () => {
  const { t, errorMessage } = useText();
  const { value, confirm, change } = optimisticChoice<ExternalLinkTarget>({ kind: 'default' }, async (target) => {
    const saved = await appPort().setExternalLinkPreference({ target });
    return saved.target;
  });
  const [browsers, setBrowsers] = createSignal<ExternalLinkBrowsers['browsers']>([]);
  // Remembers that the person picked the option for writing a command while there is no command
  // yet. It is not saved.
  const [isWriting, setWriting] = createSignal(false);
  const report = (failure: unknown): void => void toast.error(errorMessage(failure, t('settings.appBehavior.failed')));
  onMount(() => {
    appPort()
      .getExternalLinkPreference()
      .then(({ target }) => confirm(target), report);
    appPort()
      .listExternalLinkBrowsers()
      .then((list) => setBrowsers(list.browsers), report);
  });
  // An empty text stands for the default target, which has no path.
  const command = (): string => {
    const target = value();
    return target.kind === 'app' ? target.path : '';
  };
  const known = () => browsers().find(({ path }) => path === command());
  // A listed path is its own option. An unlisted one such as 'firefox --new-window' gives 'other',
  // and so does a listed browser's path until the list has arrived. With no command it is
  // 'default', or 'other' once the person has begun writing.
  const chosen = (): string => known()?.path ?? (command() !== '' || isWriting() ? OTHER : USUAL);
  // Picking 'other' saves nothing by itself, as there is no command to save yet; the input below
  // does that.
  const choose = (option: string): void => {
    setWriting(option === OTHER);
    if (option !== OTHER) void change(option === USUAL ? { kind: 'default' } : { kind: 'app', path: option });
  };
  const textOf = (option: string): string => {
    if (option === USUAL) return t('settings.externalLinks.usual');
    // 'other' is no browser's path, so it finds no name and takes the fallback text.
    return browsers().find(({ path }) => path === option)?.name ?? t('settings.externalLinks.other');
  };
  return (
    <>
      <SettingsRow row={GENERAL_ROWS.links}>
        <SettingsSelect
          label={t('settings.externalLinks.title')}
          options={[USUAL, ...browsers().map(({ path }) => path), OTHER]}
          value={chosen()}
          textOf={textOf}
          onChange={choose}
        />
      </SettingsRow>
      <Show when={chosen() === OTHER}>
        <SettingsRow row={GENERAL_ROWS.linkCommand}>
          <Input
            size="sm"
            aria-label={t('settings.externalLinks.command')}
            placeholder="firefox --new-window"
            spellcheck={false}
            value={command()}
            onChange={(event: Event) => {
              const path = (event.currentTarget as HTMLInputElement).value.trim();
              // A command of nothing but spaces is empty after trimming and goes back to the
              // default target.
              void change(path === '' ? { kind: 'default' } : { kind: 'app', path });
            }}
          />
        </SettingsRow>
      </Show>
    </>
  );
};
