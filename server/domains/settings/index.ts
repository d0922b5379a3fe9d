import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import { settingsFor } from './vavado-settings.ts';

export const settings: Domain = {
  name: 'settings',
  tables: [
    `create table vavadoSettings (
      organizationId text primary key references organizations on delete cascade,
      changed text not null             -- the settings that were changed, as JSON
    ) strict, without rowid;`,
  ],
  routes: [route('GET', '/varno-settings', {}, ({ member }) => settingsFor(member))],
};
