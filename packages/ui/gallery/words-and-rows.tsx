import { Button } from '@tevu/ui/button.tsx';
import { ChevronRightIcon, FolderIcon, PuzzleIcon, RepeatIcon, ShieldIcon } from '@tevu/ui/icon.tsx';
import { Item, ItemActions, ItemContent, ItemDescription, ItemGroup, ItemMedia, ItemTitle } from '@tevu/ui/item.tsx';
import { SettingsSection } from '@tevu/ui/settings-section.tsx';
import { Switch } from '@tevu/ui/switch.tsx';
import { Heading, Text } from '@tevu/ui/typography.tsx';
import { UserAvatar } from '@tevu/ui/user-avatar.tsx';
import { For } from 'solid-js';
import { long, Row, Specimen, Stack } from './frame/specimen.tsx';

const rows = [
  { icon: PuzzleIcon, title: 'Skills', value: '6' },
  { icon: FolderIcon, title: 'Files', value: '1.4 GB' },
  { icon: ShieldIcon, title: 'Permissions', value: 'Ask first' },
];

export default () => (
  <>
    <Specimen title="Headings and text">
      <Stack>
        <Heading size="lg">What an agent remembers</Heading>
        <Heading>Name of a chat or a panel</Heading>
        <Heading size="sm">Name of a part</Heading>
        <Text variant="body">What people and agents say</Text>
        <Text>Everything else</Text>
        <Text variant="label">Names, buttons, answers</Text>
        <Text variant="label-sm">A small name</Text>
        <Text variant="caption" tone="muted">
          What explains it
        </Text>
        <Row>
          <For each={['primary', 'secondary', 'muted', 'danger', 'success', 'warning'] as const}>
            {(tone) => <Text tone={tone}>{tone}</Text>}
          </For>
        </Row>
        <Text truncate style={{ width: '240px' }}>
          {long.german}
        </Text>
      </Stack>
    </Specimen>
    <Specimen title="Settings">
      <SettingsSection title="Knows and uses">
        <ItemGroup>
          <For each={rows}>
            {(row) => (
              <Item as="button">
                <ItemMedia>
                  <row.icon />
                </ItemMedia>
                <ItemContent>
                  <ItemTitle>{row.title}</ItemTitle>
                </ItemContent>
                <ItemActions>
                  {row.value}
                  <ChevronRightIcon size="sm" />
                </ItemActions>
              </Item>
            )}
          </For>
        </ItemGroup>
      </SettingsSection>
    </Specimen>
    <Specimen title="Settings with more to say">
      <SettingsSection
        title="Members"
        description="Everyone here may talk to the agents of this server."
        actions={
          <Button size="sm" variant="secondary">
            Invite
          </Button>
        }
      >
        <ItemGroup surface="subtle">
          <For each={['Mara Lindqvist', 'Tomás Brandt']}>
            {(name) => (
              <Item>
                <ItemMedia>
                  <UserAvatar user={{ name, email: '' }} decorative />
                </ItemMedia>
                <ItemContent>
                  <ItemTitle>{name}</ItemTitle>
                  <ItemDescription>Last seen at 09:41</ItemDescription>
                </ItemContent>
                <ItemActions>
                  <Switch aria-label={`${name} may add agents`} defaultChecked />
                </ItemActions>
              </Item>
            )}
          </For>
          <Item as="button">
            <ItemMedia>
              <RepeatIcon />
            </ItemMedia>
            <ItemContent>
              <ItemTitle>{long.german}</ItemTitle>
              <ItemDescription>{long.russian}</ItemDescription>
            </ItemContent>
            <ItemActions>
              <ChevronRightIcon size="sm" />
            </ItemActions>
          </Item>
        </ItemGroup>
      </SettingsSection>
    </Specimen>
    <Specimen title="Compact rows">
      <ItemGroup>
        <For each={rows}>
          {(row) => (
            <Item size="compact">
              <ItemMedia>
                <row.icon size="sm" />
              </ItemMedia>
              <ItemContent>
                <ItemTitle>{row.title}</ItemTitle>
              </ItemContent>
              <ItemActions>{row.value}</ItemActions>
            </Item>
          )}
        </For>
      </ItemGroup>
    </Specimen>
  </>
);
