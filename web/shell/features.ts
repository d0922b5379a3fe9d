/** Everything that features give to the shell: one line for each. */
import { adminPages } from '#web/admin/routes.tsx';
import { chatParts } from '#web/chat/frame.tsx';
import { chatPages, chatStandalonePages } from '#web/chat/routes.tsx';
import type { FrameParts, PageRoute, StandalonePage } from '#web/foundation/feature.ts';
import { mailPages, mailStandalonePages } from '#web/mail/routes.tsx';
import { ticketPages } from '#web/tickets/routes.tsx';
import { ReportProblemSheet } from './report/report-problem-sheet.tsx';

export const pages: readonly PageRoute[] = [...adminPages, ...mailPages, ...ticketPages, ...chatPages];

export const standalonePages: readonly StandalonePage[] = [...mailStandalonePages, ...chatStandalonePages];

export const parts: FrameParts = { ReportProblemSheet, ...chatParts };
