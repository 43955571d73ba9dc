/*
 * Plays the panel's side of a tray icon over a session bus, while the tray itself runs in the
 * test's own process. The tray is opened once, before any panel exists. Two panels then come and
 * go, and with each the tray must register, show its picture and menu, and pass on a click and a
 * choice.
 */
import { Tray } from '@tevu/shell/tray';
import { defineInterface, sessionBus } from 'dbus-native';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Screen } from './support/screen.ts';
import { needPrograms, SCREEN_PROGRAMS } from './support/system-programs.ts';

test('a panel draws the icon and its menu, and hands clicks and choices over, also when it starts again', async (context) => {
  needPrograms(context, ...SCREEN_PROGRAMS);
  await using screen = await Screen.open();
  // This comes before the tray and the panel connect, since both find the bus through this
  // process's environment.
  for (const [name, value] of Object.entries(screen.environment)) vi.stubEnv(name, value);
  const told: string[] = [];
  const tray = await Tray.open({
    id: 'tevu',
    tooltip: 'tevu',
    pictures: [{ size: 1, pixels: Uint8Array.of(1, 2, 3, 4) }],
    onClicked: () => told.push('clicked'),
    menu: [{ label: 'Open', run: () => told.push('open') }, null, { label: 'Quit_it', run: () => told.push('quit') }],
  });
  onTestFinished(() => tray?.close());

  for (const _ of ['a panel that starts after the application', 'one that starts again']) {
    const panel = sessionBus();
    const registered = Promise.withResolvers<string>();
    const watcher = defineInterface({
      name: 'org.kde.StatusNotifierWatcher',
      methods: { RegisterStatusNotifierItem: { in: { item: 's' }, handler: ({ item }) => registered.resolve(item) } },
    });
    // The object is in place before the name is taken, because the tray may register as soon as
    // the name appears.
    await panel.export('/StatusNotifierWatcher', watcher);
    await panel.ownName('org.kde.StatusNotifierWatcher');
    const name = await registered.promise;
    const item = await panel.proxy(name, '/StatusNotifierItem');
    // The picture's one pixel goes in as 1, 2, 3, 4 and comes out as 4, 1, 2, 3: its last byte
    // moves to the front.
    expect(await item.$props.$all!()).toMatchObject({ Id: 'tevu', IconPixmap: [[1, 1, Buffer.from([4, 1, 2, 3])]] });
    await item.Activate!(0, 0);
    const menu = await panel.proxy(name, (await item.$props.Menu) as string);
    // Asks for the layout from the root, 0, through all levels, -1, with no choice of properties.
    const [, [, , rows]] = await menu.GetLayout!(0, -1, []);
    // The null entry becomes a separator. An underscore is doubled because a single one would mark
    // an access key.
    expect(rows.map(([, properties]: [number, object]) => properties)).toMatchObject([
      { label: 'Open' },
      { type: 'separator' },
      { label: 'Quit__it' },
    ]);
    // Row 3 is the last entry: the separator counts as row 2.
    await menu.EventGroup!([[3, 'clicked', ['s', ''], 0]]);
    // Taking the entries out leaves the list empty for the second panel.
    expect(told.splice(0)).toEqual(['clicked', 'quit']);
    await panel.close();
  }
});
