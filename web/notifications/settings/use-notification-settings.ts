import { useQuery } from '@tanstack/react-query';
import type { NotificationSettings } from '#shared/records/notifications.ts';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';
import { createStore, useStore } from '#web/foundation/store.ts';
import { notificationSettingsQuery, putSettings } from '../queries.ts';

type Change = Partial<NotificationSettings>;

/** What the person chose and the server has not answered yet, oldest first. */
const underway = createStore<readonly Change[]>([]);
const failure = createStore<unknown>(undefined);
let lastSave: Promise<void> = Promise.resolve();

/**
 * Shows each choice at once. They go one after the other, or an answer that knows only the first would hide the second.
 * `onSaved` runs once the server has it.
 */
function change(chosen: Change, onSaved?: () => void): void {
  if (!appQueryCache.getQueryData(notificationSettingsQuery.queryKey)) return;
  underway.set((changes) => [...changes, chosen]);
  failure.set(undefined);
  lastSave = lastSave.then(() => save(chosen, onSaved));
}

async function save(chosen: Change, onSaved?: () => void): Promise<void> {
  try {
    await showAnswer(notificationSettingsQuery, await putSettings(chosen));
    onSaved?.();
  } catch (error) {
    failure.set(error);
    // Without an answer it may have been saved all the same.
    void appQueryCache.invalidateQueries(notificationSettingsQuery);
  }
  underway.set((changes) => changes.filter((other) => other !== chosen));
}

export type SettingsController = {
  value: NotificationSettings;
  change: (chosen: Change, onSaved?: () => void) => void;
};

export function useNotificationSettings() {
  const query = useQuery(notificationSettingsQuery);
  const changes = useStore(underway);
  const error = useStore(failure);
  const value: NotificationSettings | undefined = query.data && Object.assign({}, query.data, ...changes);
  return { query, value, change, error };
}
