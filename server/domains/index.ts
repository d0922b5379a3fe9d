import { accounts } from '#server/core/accounts.ts';
import type { Domain } from '#server/core/domain.ts';
import { files } from '#server/core/files.ts';
import { jobs } from '#server/core/jobs.ts';
import { halvoAccount } from '#server/outside/halvo-account/index.ts';
import { bugReports } from './bug-reports/index.ts';
import { chat } from './chat/index.ts';
import { crm } from './crm/index.ts';
import { fileRecords } from './files/index.ts';
import { live } from './live/index.ts';
import { mail } from './mail/index.ts';
import { people } from './people/index.ts';
import { settings } from './settings/index.ts';
import { signIn } from './sign-in/index.ts';
import { tickets } from './tickets/index.ts';
import { translation } from './translation/index.ts';

/** Every area of the server. Tables and demo data are made in this order. */
export const domains: readonly Domain[] = [
  accounts,
  files,
  jobs,
  halvoAccount,
  signIn,
  live,
  people,
  settings,
  fileRecords,
  mail,
  tickets,
  chat,
  crm,
  translation,
  bugReports,
];
