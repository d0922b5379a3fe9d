/**
 * How one area of the server asks all others without knowing them: each gives its answer under a name of its `Domain`.
 *
 *   for (const [area, readable] of fromAreas('readableFiles')) …
 */
import type { Domain, Endings } from './domain.ts';

let areas: readonly Domain[] = [];

/** Makes them known to each other. */
export function setAreas(domains: readonly Domain[]): void {
  areas = domains;
}

/** What the areas give under this name, each with the area's own name. */
export function fromAreas<Name extends keyof Domain>(name: Name): [string, NonNullable<Domain[Name]>][] {
  return areas.flatMap((area) => {
    const gift = area[name];
    return gift === undefined ? [] : [[area.name, gift]];
  });
}

/** Part of the write that ends something: lets each area do what follows from it there. */
export function tellOfEnd<Ending extends keyof Endings>(ending: Ending, what: Endings[Ending]): void {
  for (const [, atEnd] of fromAreas('atEnd')) atEnd[ending]?.(what);
}
