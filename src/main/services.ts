import type { Application, Builders, Services } from './application.ts';
import * as areas from './areas.ts';

type Areas = typeof areas;
type Built = { [Name in keyof Areas]: Areas[Name] extends { readonly builders: infer Own } ? keyof Own : never }[keyof Areas];

const contents: readonly { readonly builders?: Builders; readonly register?: (application: Application) => void }[] =
  Object.values(areas);

/** A service that no area builds fails the type check here. */
const builders: { readonly [Name in keyof Services]: Builders[Name] } = Object.assign(
  {} as { readonly [Name in Built]: Builders[Name] },
  ...contents.map((area) => area.builders),
);

export const serviceNames = Object.keys(builders) as (keyof Services)[];

/** Connects every area with the pages and with the others. Each service is there by now, or is built when it is read. */
export const registerAreas = (application: Application): void => {
  for (const { register } of contents) register?.(application);
};

/** Each service is built when it is first read. */
export const createServices = (application: () => Application): Services => {
  const built = new Map<string, unknown>();
  const underWay: string[] = [];
  const build = (name: keyof Services): unknown => {
    if (built.has(name)) return built.get(name);
    if (underWay.includes(name))
      throw new Error(`These services need each other to be built: ${[...underWay, name].join(', ')}.`);
    underWay.push(name);
    try {
      built.set(name, builders[name]?.(application()));
    } finally {
      underWay.pop();
    }
    return built.get(name);
  };
  return Object.defineProperties(
    {},
    Object.fromEntries(serviceNames.map((name) => [name, { get: () => build(name) }])),
  ) as Services;
};

/**
 * Stands for a service that is read only when one of its methods is called. Hand it to a service that would otherwise have to be
 * built before the one that it needs.
 */
export const deferred = <Service extends object>(read: () => Service): Service =>
  new Proxy({} as Service, {
    get: (_, name) => {
      const service = read();
      const member = Reflect.get(service, name, service);
      return typeof member === 'function' ? member.bind(service) : member;
    },
  });
