import type { NamedPerson } from './people.ts';

/** `dueOn`: a day such as 2026-11-03. */
export type TaskStep = { id: string; text: string; done: boolean; dueOn: string | null };

export type Task = {
  id: string;
  /** Rises with every change. */
  revision: number;
  title: string;
  /** `draft`: from a meeting whose tasks were not posted yet. Nobody ticks it. */
  status: 'draft' | 'open' | 'done';
  steps: TaskStep[];
  /** The customer it is for. */
  client: { name: string } | null;
  /** Of the steps that are not done, the earliest day. */
  nextDue: string | null;
  crm: 'linked' | null;
  assignee: NamedPerson | null;
  createdBy: NamedPerson;
  posted: { conversationId: string } | null;
  /** Null when somebody wrote it. */
  meetingId: string | null;
  /** Ticks, words, steps and whose it is. */
  can: { change: boolean };
};

/** GET /tasks/mine: what the person has to do. What they tick stays for a minute, in its place. */
export type MyTasks = {
  data: Task[];
  /** Client keys of what they have added within the hour, for whoever never got the answer. */
  added: string[];
  /** Whether clients can be looked up in the CRM. */
  crm: boolean;
};

/** The tasks of a meeting, as they stand now. */
export type TasksCard = { tasks: Task[]; meetingAt: string | null };

declare module './chat.ts' {
  interface MessageCards {
    tasks: TasksCard;
  }
}
