import { type DefinedInterface, defineInterface, type MessageBus, sessionBus, Variant } from 'dbus-native';

export interface TrayPicture {
  /** Width and height. */
  readonly size: number;
  /** Four bytes a pixel: red, green, blue and opacity. */
  readonly pixels: Uint8Array;
}

export interface TrayItem {
  readonly label: string;
  readonly run: () => void;
}

export interface TrayContent {
  readonly tooltip: string;
  /** A null is a line between the others. Some desktops show the menu on every click. */
  readonly menu: readonly (TrayItem | null)[];
}

export interface TrayOptions extends TrayContent {
  /** The name that the desktop knows the application by. */
  readonly id: string;
  readonly pictures: readonly TrayPicture[];
  readonly onClicked: () => void;
}

const WATCHER = 'org.kde.StatusNotifierWatcher';
const WATCHER_PATH = '/StatusNotifierWatcher';
const ITEM_PATH = '/StatusNotifierItem';
const MENU_PATH = '/StatusNotifierMenu';
const ROOT = 0;

/**
 * An icon of the application in the panel of the desktop. Linux desktops draw it for whoever offers it on the session's message
 * bus; where no panel takes it, nothing is shown until one does.
 */
export class Tray {
  readonly #bus: MessageBus;
  readonly #options: TrayOptions;
  #content: TrayContent;
  #revision = 1;
  #menu: DefinedInterface;
  #item: DefinedInterface;

  /** Null where the system has no message bus, and so no panel that could show the icon. */
  static async open(options: TrayOptions): Promise<Tray | null> {
    if (process.platform !== 'linux' || !process.env.DBUS_SESSION_BUS_ADDRESS) return null;
    const bus = sessionBus();
    const failed = new Promise<never>((_, reject) => bus.connection.on('error', reject));
    failed.catch(() => {});
    try {
      const tray = new Tray(bus, options);
      await Promise.race([tray.#offer(), failed]);
      return tray;
    } catch {
      await bus.close().catch(() => {});
      return null;
    }
  }

  private constructor(bus: MessageBus, options: TrayOptions) {
    this.#bus = bus;
    this.#options = options;
    this.#content = options;
    this.#menu = this.#defineMenu();
    this.#item = this.#defineItem();
  }

  /** New texts, as after a change of the language. */
  update(content: TrayContent): void {
    this.#content = content;
    this.#revision += 1;
    this.#menu.emit.LayoutUpdated!(this.#revision, ROOT);
    this.#item.emit.NewToolTip!();
  }

  async close(): Promise<void> {
    await this.#bus.close();
  }

  async #offer(): Promise<void> {
    await this.#bus.export(MENU_PATH, this.#menu);
    await this.#bus.export(ITEM_PATH, this.#item);
    // a panel that starts later, or again, asks for all icons anew
    await this.#bus.watch(`type='signal',interface='org.freedesktop.DBus',member='NameOwnerChanged',arg0='${WATCHER}'`);
    this.#bus.connection.on('message', ({ member, body }: { readonly member?: string; readonly body?: readonly unknown[] }) => {
      if (member === 'NameOwnerChanged' && body?.[0] === WATCHER && body[2] !== '') void this.#register();
    });
    await this.#register();
  }

  async #register(): Promise<void> {
    const request = {
      destination: WATCHER,
      path: WATCHER_PATH,
      interface: WATCHER,
      member: 'RegisterStatusNotifierItem',
      signature: 's',
      body: [this.#bus.name],
    };
    // nobody shows icons now
    await Promise.resolve(this.#bus.invoke(request)).catch(() => {});
  }

  #defineItem(): DefinedInterface {
    const { id, pictures, onClicked } = this.#options;
    const position = { x: 'i', y: 'i' };
    const read = (type: string, get: () => unknown) => ({ type, access: 'read' as const, get });
    const pixmaps = pictures.map(({ size, pixels }) => [size, size, argb(pixels)]);
    return defineInterface({
      name: 'org.kde.StatusNotifierItem',
      methods: {
        Activate: { in: position, handler: onClicked },
        SecondaryActivate: { in: position, handler: onClicked },
        ContextMenu: { in: position, handler: () => {} },
        Scroll: { in: { delta: 'i', orientation: 's' }, handler: () => {} },
      },
      properties: {
        Category: read('s', () => 'ApplicationStatus'),
        Id: read('s', () => id),
        Title: read('s', () => this.#content.tooltip),
        Status: read('s', () => 'Active'),
        WindowId: read('i', () => 0),
        IconName: read('s', () => ''),
        IconPixmap: read('a(iiay)', () => pixmaps),
        ToolTip: read('(sa(iiay)ss)', () => ['', [], this.#content.tooltip, '']),
        ItemIsMenu: read('b', () => false),
        Menu: read('o', () => MENU_PATH),
      },
      signals: { NewToolTip: {} },
    });
  }

  #defineMenu(): DefinedInterface {
    const choose = (item: number, event: string): void => {
      if (event === 'clicked') this.#content.menu[item - 1]?.run();
    };
    return defineInterface({
      name: 'com.canonical.dbusmenu',
      methods: {
        GetLayout: {
          in: { parent: 'i', depth: 'i', names: 'as' },
          out: { revision: 'u', layout: '(ia{sv}av)' },
          handler: ({ parent }: { parent: number }) => ({ revision: this.#revision, layout: this.#layout(parent) }),
        },
        GetGroupProperties: {
          in: { items: 'ai', names: 'as' },
          out: { properties: 'a(ia{sv})' },
          handler: ({ items }: { items: readonly number[] }) => {
            const asked = items.length > 0 ? items : [ROOT, ...this.#content.menu.keys().map((index) => index + 1)];
            return asked.map((item) => [item, this.#properties(item)]);
          },
        },
        GetProperty: {
          in: { item: 'i', name: 's' },
          out: { value: 'v' },
          handler: ({ item, name }: { item: number; name: string }) => this.#properties(item)[name] ?? new Variant('s', ''),
        },
        Event: {
          in: { item: 'i', event: 's', data: 'v', time: 'u' },
          handler: ({ item, event }: { item: number; event: string }) => choose(item, event),
        },
        // some panels send a single choice this way too
        EventGroup: {
          in: { events: 'a(isvu)' },
          out: { unknown: 'ai' },
          handler: ({ events }: { events: readonly (readonly [number, string])[] }) => {
            for (const [item, event] of events) choose(item, event);
            return [];
          },
        },
        AboutToShow: { in: { item: 'i' }, out: { needsUpdate: 'b' }, handler: () => false },
        AboutToShowGroup: {
          in: { items: 'ai' },
          out: { updates: 'ai', unknown: 'ai' },
          handler: () => ({ updates: [], unknown: [] }),
        },
      },
      properties: {
        Version: { type: 'u', access: 'read', get: () => 3 },
        TextDirection: { type: 's', access: 'read', get: () => 'ltr' },
        Status: { type: 's', access: 'read', get: () => 'normal' },
        IconThemePath: { type: 'as', access: 'read', get: () => [] },
      },
      signals: { LayoutUpdated: { args: { revision: 'u', parent: 'i' } } },
    });
  }

  #layout(item: number): readonly unknown[] {
    const children = item === ROOT ? this.#content.menu.map((_, index) => this.#layout(index + 1)) : [];
    return [item, this.#properties(item), children.map((child) => new Variant('(ia{sv}av)', child))];
  }

  #properties(item: number): Readonly<Record<string, Variant>> {
    if (item === ROOT) return { 'children-display': new Variant('s', 'submenu') };
    const entry = this.#content.menu[item - 1];
    if (!entry) return { type: new Variant('s', 'separator') };
    // a single underscore would mark the next letter
    return { label: new Variant('s', entry.label.replaceAll('_', '__')), enabled: new Variant('b', true) };
  }
}

const argb = (rgba: Uint8Array): Buffer => {
  const swapped = Buffer.alloc(rgba.length);
  for (let place = 0; place < rgba.length; place += 4) {
    swapped[place] = rgba[place + 3]!;
    swapped.set(rgba.subarray(place, place + 3), place + 1);
  }
  return swapped;
};
