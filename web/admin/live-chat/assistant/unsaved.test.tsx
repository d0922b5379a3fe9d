import { QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, screen } from '@testing-library/react';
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
const stored = {
  tree: { version: 1, root: 'aaaaaaaa', nodes: [{ id: 'aaaaaaaa', kind: 'say', text: 'Hello', next: null }] },
  knowledge: { items: [{ id: '1', kind: 'qa', title: 'Open?', body: 'Hello', price: null }] },
};

afterEach(() => {
  act(wipeDevice);
  appQueryCache.clear();
  vi.unstubAllGlobals();
});

test.each([
  ['steps', LiveChatFlowEditor, 'Words', 'Save tree'],
  ['answers', LiveChatKnowledgeEditor, 'Answer', 'Save what Halvo Qimo knows'],
])('%s that nobody saved are there again when their page was left', async (_, Editor, label, save) => {
  vi.stubGlobal('fetch', async (path: string, { body }: { body?: string }) => {
    const sent = body && JSON.parse(body);
    if (path.endsWith('tree')) return Response.json({ tree: sent || stored.tree, version: 1 });
    return Response.json(sent || stored.knowledge);
  });
  const open = () =>
    render(
      <MeProvider me={me} refresh={async () => {}}>
        <QueryClientProvider client={appQueryCache}>
          <ToastProvider>
            <Editor />
          </ToastProvider>
        </QueryClientProvider>
      </MeProvider>,
    );
  const box = () => screen.findByRole<HTMLTextAreaElement>('textbox', { name: label });
  const before = open();
  fireEvent.change(await box(), { target: { value: 'Good day' } });
  before.unmount();
  open();
  expect((await box()).value).toBe('Good day');
  fireEvent.click(screen.getByRole('button', { name: save }));
  await screen.findByText('Saved');
  expect((await box()).value).toBe('Good day');
  expect(unsentKeys('live-chat')).toEqual([]);
});
