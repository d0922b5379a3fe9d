/** Which panel stands beside a conversation. The address tells it, so that links and reloads open it again. */
import { useCallback, useMemo } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { panels } from '../../features.ts';

export type Panel =
  | { kind: 'thread'; rootId: string; replyId?: string | undefined }
  | { kind: 'about'; atPeople?: boolean }
  | { kind: 'feature'; name: string };

export function panelIn(search: string, ofFeatures: readonly string[]): Panel | null {
  const query = new URLSearchParams(search);
  const rootId = query.get('thread');
  if (rootId) return { kind: 'thread', rootId, replyId: query.get('reply') ?? undefined };
  const about = query.get('about');
  if (about === '1' || about === 'people') return { kind: 'about', atPeople: about === 'people' };
  const name = ofFeatures.find((name) => query.get(name) === '1');
  return name === undefined ? null : { kind: 'feature', name };
}

export function searchOf(panel: Panel | null): string {
  if (!panel) return '';
  if (panel.kind === 'feature') return `?${panel.name}=1`;
  if (panel.kind === 'about') return panel.atPeople ? '?about=people' : '?about=1';
  const { rootId: thread, replyId: reply } = panel;
  return `?${new URLSearchParams(reply ? { thread, reply } : { thread })}`;
}

const names = panels.map(({ name }) => name);

/** Another panel takes the place of this one, also in the history: "back" leaves the conversation. */
export function usePanel(): [Panel | null, (panel: Panel | null) => void] {
  const { search } = useLocation();
  const navigate = useNavigate();
  return [
    useMemo(() => panelIn(search, names), [search]),
    useCallback((panel) => void navigate({ search: searchOf(panel) }, { replace: true }), [navigate]),
  ];
}
