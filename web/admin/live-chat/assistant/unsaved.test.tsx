/*
 * Mounts the flow and knowledge editors against a stubbed fetch and checks what becomes of text
 * that was typed but not saved. The first test leaves the page, comes back and then saves. The
 * second lets a colleague's version arrive between typing and saving, and goes through both ways
 * out. Both end with no unsent key left under `live-chat`.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import { unsentKeys } from '#web/foundation/device/unsent.ts';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { LiveChatFlowEditor } from './flow-editor.tsx';
import { LiveChatKnowledgeEditor } from './knowledge-editor.tsx';

const me = { membership: { id: 'ann' } } as Me;
/**
 * What the stubbed server starts with. Both texts read "Hello", so anything else in a box came
 * from typing or from a colleague.
 */
const stored = {
  tree: { version: 1, root: 'aaaaaaaa', nodes: [{ id: 'aaaaaaaa', kind: 'say', text: 'Hello', next: null }] },
  knowledge: { items: [{ id: '1', kind: 'qa', title: 'Open?', body: 'Hello', price: null }] },
};

afterEach(() => {
  act(wipeDevice);
  // All renders share this one cache, so the answers of one test would otherwise still be there in
  // the next.
  appQueryCache.clear();
  vi.unstubAllGlobals();
});

/**
 * Takes the component, so a test can mount the same editor twice: component state starts afresh,
 * while the query cache stays.
 */
const openEditor = (Editor: () => ReactNode) =>
  render(
    <MeProvider me={me} refresh={async () => {}}>
      <QueryClientProvider client={appQueryCache}>
        <ToastProvider>
          <Editor />
        </ToastProvider>
      </QueryClientProvider>
    </MeProvider>,
  );

test.each([
  ['steps', LiveChatFlowEditor, 'Words', 'Save tree'],
  ['answers', LiveChatKnowledgeEditor, 'Answer', 'Save what Halvo Qimo knows'],
])('%s that nobody saved are there again when their page was left', async (_, Editor, label, save) => {
  // Echoes a sent body as the saved state and answers with the stored one when there is no body.
  // The tree comes wrapped with its version, the knowledge bare.
  vi.stubGlobal('fetch', async (path: string, { body }: { body?: string }) => {
    const sent = body && JSON.parse(body);
    if (path.endsWith('tree')) return Response.json({ tree: sent || stored.tree, version: 1 });
    return Response.json(sent || stored.knowledge);
  });
  const open = () => openEditor(Editor);
  const box = () => screen.findByRole<HTMLTextAreaElement>('textbox', { name: label });
  const before = open();
  fireEvent.change(await box(), { target: { value: 'Good day' } });
  before.unmount();
  open();
  // The first render's state is gone and the server still says "Hello", so this text can only have
  // been kept outside the component.
  expect((await box()).value).toBe('Good day');
  fireEvent.click(screen.getByRole('button', { name: save }));
  await screen.findByText('Saved');
  expect((await box()).value).toBe('Good day');
  expect(unsentKeys('live-chat')).toEqual([]);
});

test.each([
  ['Drop mine and take the newer ones', 'Hi from Ben', [1]],
  ['Save mine over them', 'Good day', [1, 2]],
])('steps that a colleague saved meanwhile: %s', async (choice, shown, versions) => {
  const withText = (text: string) => ({ ...stored.tree, nodes: [{ ...stored.tree.nodes[0], text }] });
  let saved = { tree: stored.tree as object, version: 1 };
  const sent: number[] = [];
  // Accepts a tree only if `basedOn` equals the current version, and raises the version by one.
  // While version 2 is stored, a save based on 1 gets a 409, and one based on 2 is stored as
  // version 3.
  vi.stubGlobal('fetch', async (_: string, { body }: { body?: string }) => {
    if (!body) return Response.json(saved);
    const { basedOn, ...tree } = JSON.parse(body) as { basedOn: number };
    sent.push(basedOn);
    if (basedOn !== saved.version) {
      return Response.json(
        { error: { code: 'newer_saved', message: 'Others were saved.' } },
        { status: 409 },
      );
    }
    saved = { tree, version: basedOn + 1 };
    return Response.json(saved);
  });
  openEditor(LiveChatFlowEditor);
  const box = () => screen.findByRole<HTMLTextAreaElement>('textbox', { name: 'Words' });
  fireEvent.change(await box(), { target: { value: 'Good day' } });
  // Must come after the editor has loaded version 1 and before the click, so that the first save
  // rests on an outdated version.
  saved = { tree: withText('Hi from Ben'), version: 2 };
  fireEvent.click(screen.getByRole('button', { name: 'Save tree' }));
  await screen.findByText('Others were saved.');
  expect((await box()).value).toBe('Good day');
  fireEvent.click(screen.getByRole('button', { name: choice }));
  await waitFor(() => expect(unsentKeys('live-chat')).toEqual([]));
  expect((await box()).value).toBe(shown);
  expect(screen.queryByText('Others were saved.')).toBeNull();
  // Dropping one's own steps sends nothing more, so 1 stays the only base sent. Saving over them
  // sends again, now based on 2.
  expect([sent, saved.tree]).toEqual([versions, withText(shown)]);
});
