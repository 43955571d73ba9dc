/*
 * Shows the active server's name as a button that opens a menu with two choices: which server is
 * active, and how the window presents the servers. The first goes out through the servers port and
 * the second into the layout context. The menu keeps neither, so its marks follow what those two
 * sources report.
 */
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { ChevronsUpDownIcon, PanelLeftIcon } from '@tevu/ui/icon.tsx';
import { DropdownMenu } from '@tevu/ui/menu.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { For, Show } from 'solid-js';
import { serversPort } from '../../../ports.ts';
import { ServerMark } from '../../servers/server-mark.tsx';
import { serverDisplayName } from '../../servers/server-name.ts';
import { useServers } from '../../servers/servers-context.tsx';
import { SERVER_VIEWS, type ServerView, useLayout } from '../layout-context.tsx';
import { PlaceName } from './place-name.tsx';

/**
 * Typed by ServerView, so a new view does not compile until it has a name here. The same names
 * serve the hint of the submenu and its entries.
 */
const VIEW_NAMES: Readonly<Record<ServerView, MessageKey>> = {
  rail: 'server.menu.layout.rail',
  menu: 'server.menu.layout.menu',
};

/** The name of the server, and behind it the others and how the window shows them. */
export const ServerMenu = () => {
  // Kept whole as well as taken apart, because serverDisplayName wants the text object and not
  // just t.
  const text = useText();
  const { t } = text;
  const { servers, activeServer } = useServers();
  const { serverView, setServerView } = useLayout();
  // The server mark appears in the button only in the menu view, and the arrows only with more
  // than one server, though the menu opens with a single one too, for the layout choice. Selecting
  // a server is not awaited: the marked entry is bound to activeServer, not to the click. The cast
  // to ServerView holds because the radio values come from SERVER_VIEWS.
  return (
    <DropdownMenu>
      <DropdownMenu.Trigger as="button" type="button" class="server-name">
        <Show when={serverView() === 'menu' && activeServer()}>
          <ServerMark />
        </Show>
        <Show when={activeServer()}>{(server) => <PlaceName server={serverDisplayName(server(), text)} />}</Show>
        <Show when={servers().length > 1}>
          <ChevronsUpDownIcon size="sm" />
        </Show>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <DropdownMenu.RadioGroup
          aria-label={t('server.rail.label')}
          value={activeServer()?.id}
          onChange={(id) => void serversPort().servers.select(id)}
        >
          <For each={servers()}>
            {(server) => <DropdownMenu.RadioItem value={server.id}>{serverDisplayName(server, text)}</DropdownMenu.RadioItem>}
          </For>
        </DropdownMenu.RadioGroup>
        <DropdownMenu.Separator />
        <DropdownMenu.Sub>
          <DropdownMenu.SubTrigger icon={<PanelLeftIcon />} hint={t(VIEW_NAMES[serverView()])}>
            {t('server.menu.layout')}
          </DropdownMenu.SubTrigger>
          <DropdownMenu.SubContent>
            <DropdownMenu.RadioGroup
              aria-label={t('server.menu.layout')}
              value={serverView()}
              onChange={(view) => setServerView(view as ServerView)}
            >
              <For each={SERVER_VIEWS}>
                {(view) => <DropdownMenu.RadioItem value={view}>{t(VIEW_NAMES[view])}</DropdownMenu.RadioItem>}
              </For>
            </DropdownMenu.RadioGroup>
          </DropdownMenu.SubContent>
        </DropdownMenu.Sub>
      </DropdownMenu.Content>
    </DropdownMenu>
  );
};
