import { IPC_ENDPOINTS, type IpcEndpoints, type IpcGroup } from '@tevu/contracts/ipc-endpoints';
import { channelOf, type Endpoint, type EventKey, type EventValueOf } from '@tevu/contracts/ipc-endpoints/endpoint';
import type { Page } from '@tevu/shell/page';
import type { EventOptions } from '@tevu/shell/page-queue';
import type { PageDirectory } from './page-directory.ts';

type ValueOf<Group extends IpcGroup, Key extends EventKey<IpcEndpoints[Group]>> = EventValueOf<IpcEndpoints[Group][Key]>;

/** Carries events to the pages. A page gets them in the order in which they were sent; one that is loading misses them. */
export class PageEvents {
  readonly #pages: PageDirectory;

  constructor(pages: PageDirectory) {
    this.#pages = pages;
  }

  /** To every page that the event is for. False when none of them heard it. */
  send<Group extends IpcGroup, Key extends EventKey<IpcEndpoints[Group]>>(
    group: Group,
    key: Key,
    value: ValueOf<Group, Key>,
  ): boolean {
    const endpoints: Readonly<Record<string, Endpoint>> = IPC_ENDPOINTS[group];
    const heard = this.#pages.matching(endpoints[key]!.callers).map((page) => this.sendTo(page, group, key, value));
    return heard.includes(true);
  }

  /** To one page. False when it is gone or loading. A busy page may get less of an event with `joining`, but never older news. */
  sendTo<Group extends IpcGroup, Key extends EventKey<IpcEndpoints[Group]>>(
    page: Page,
    group: Group,
    key: Key,
    value: ValueOf<Group, Key>,
    options?: EventOptions<ValueOf<Group, Key>>,
  ): boolean {
    const channel = channelOf(group, key);
    return options ? page.emitWith(options, channel, value) : page.emit(channel, value);
  }
}
