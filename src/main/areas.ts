/**
 * The table of contents of the main process: every long-lived service by its name, how it is made, and who lets pages reach it.
 * An area has one file in `areas/`. Keep the lines in the order of the alphabet.
 */
import type { Page } from '@tevu/shell/page';
import type { Agents } from '../backend/agents/agents.ts';
import type { TevuDatabase } from '../backend/database/tevu-database.ts';
import type { LocalAccountSession } from '../backend/local-account/local-account-session.ts';
import type { Preferences } from '../backend/preferences/preferences.ts';
import type { ProviderRuntimeHooks } from '../backend/provider-runtime/hooks.ts';
import type { ProviderServices } from '../backend/provider-runtime/provider-services.ts';
import type { PerformanceTrace } from '../backend/resource-monitor/performance-trace.ts';
import type { JoinedServers } from '../backend/servers/joined-servers.ts';
import type { ServerList } from '../backend/servers/server-list.ts';
import type { SpaceSidebarLayouts } from '../backend/sidebar-layouts/space-sidebar-layouts.ts';
import type { ProjectSpaces } from '../backend/spaces/project-spaces.ts';
import type { ShownSpaces } from '../backend/spaces/shown-spaces.ts';
import type { SpaceWork } from '../backend/spaces/space-work.ts';
import type { Application } from './application.ts';
import { buildAccount, registerAccount } from './areas/account.ts';
import { buildAgents, registerAgents } from './areas/agents.ts';
import { registerApplication } from './areas/application.ts';
import { buildDatabase } from './areas/database.ts';
import { buildPerformanceTrace } from './areas/performance-trace.ts';
import { buildPreferences, registerPreferences } from './areas/preferences.ts';
import { buildProviderHooks, buildProviders, registerProviders } from './areas/providers.ts';
import { buildJoinedServers, buildServers, registerServers } from './areas/servers.ts';
import { buildShownSpaces, buildSidebarLayouts, buildSpaces, buildSpaceWork, registerSpaces } from './areas/spaces.ts';

export interface Services {
  readonly account: LocalAccountSession;
  readonly agents: Agents;
  readonly database: TevuDatabase;
  readonly joinedServers: JoinedServers;
  readonly performanceTrace: PerformanceTrace;
  readonly preferences: Preferences;
  readonly providerHooks: ProviderRuntimeHooks;
  readonly providers: ProviderServices;
  readonly servers: ServerList;
  readonly shownSpaces: ShownSpaces<Page>;
  readonly sidebarLayouts: SpaceSidebarLayouts;
  readonly spaces: ProjectSpaces;
  readonly spaceWork: SpaceWork;
}

const builders: { readonly [Name in keyof Services]: (application: Application) => Services[Name] } = {
  account: buildAccount,
  agents: buildAgents,
  database: buildDatabase,
  joinedServers: buildJoinedServers,
  performanceTrace: buildPerformanceTrace,
  preferences: buildPreferences,
  providerHooks: buildProviderHooks,
  providers: buildProviders,
  servers: buildServers,
  shownSpaces: buildShownSpaces,
  sidebarLayouts: buildSidebarLayouts,
  spaces: buildSpaces,
  spaceWork: buildSpaceWork,
};

export const registrations: readonly ((application: Application) => void)[] = [
  registerAccount,
  registerAgents,
  registerApplication,
  registerPreferences,
  registerProviders,
  registerServers,
  registerSpaces,
];

/** Each service is built when it is first asked for. */
export const createServices = (application: () => Application): Services => {
  const built = new Map<string, unknown>();
  const underWay: string[] = [];
  const build = (name: keyof Services): unknown => {
    if (built.has(name)) return built.get(name);
    if (underWay.includes(name))
      throw new Error(`These services need each other to be built: ${[...underWay, name].join(', ')}.`);
    underWay.push(name);
    try {
      built.set(name, builders[name](application()));
    } finally {
      underWay.pop();
    }
    return built.get(name);
  };
  const names = Object.keys(builders) as (keyof Services)[];
  return Object.defineProperties({}, Object.fromEntries(names.map((name) => [name, { get: () => build(name) }]))) as Services;
};
