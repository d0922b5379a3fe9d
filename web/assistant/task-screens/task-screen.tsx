/** Screens for one task each, which take the chat's place in Sibbo's sheet. */
import type { ComponentType } from 'react';
import { DictateScreen } from './dictate.tsx';
import { DoneForYouScreen } from './done-for-you.tsx';
import { InboxSprintScreen } from './inbox-sprint.tsx';
import { SortTicketsScreen } from './sort-tickets.tsx';
import type { TaskName, TaskProps } from './task.ts';
import { YourWeekScreen } from './your-week.tsx';

/**
 * The Record type makes the compiler ask for a screen for each task name.
 */
const screens: Record<TaskName, ComponentType<TaskProps>> = {
  sort: SortTicketsScreen,
  sprint: InboxSprintScreen,
  dictate: DictateScreen,
  receipt: YourWeekScreen,
  activity: DoneForYouScreen,
};

export function TaskScreen({ task, ...props }: TaskProps & { task: TaskName }) {
  // The capital letter matters, as JSX reads a lower-case name as an HTML tag. Another task means
  // another component, so React drops the state of the screen before.
  const Screen = screens[task];
  return <Screen {...props} />;
}
