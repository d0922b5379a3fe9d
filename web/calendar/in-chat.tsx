/*
 * Adds the calendar command to the chat; its dialog's code is imported on demand, apart from this
 * module.
 */
import { CalendarDays } from 'lucide-react';
import type { InChat } from '#web/chat/public/in-chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const inChat: InChat = {
  commands: {
    calendar: {
      icon: <CalendarDays />,
      Dialog: onDemand(async () => (await import('./calendar-dialog.tsx')).CalendarDialog),
    },
  },
};
