/*
 * Runs the settings page against a stubbed `fetch` that plays the server, and checks what happens
 * when other questions were saved while somebody was typing. The stub keeps its state in `saved`,
 * answers reads from it and refuses an outdated save with a 409. Each case edits a question and
 * the greeting, saves, meets the refusal, picks one of the two ways on, and then checks the field
 * and what the stub holds at the end.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { afterEach, expect, test, vi } from 'vitest';
import type { LiveChatSettings } from '#shared/records/live-chat.ts';
import type { Me } from '#shared/records/me.ts';
import type { LiveChatUpdate, PreChatQuestion } from '#shared/rules/live-chat.ts';
import { STANDARD_BUBBLE } from '#shared/vocabulary/live-chat.ts';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { LiveChatSettingsPage } from './live-chat-page.tsx';
import { newPreChatQuestion, preChatQuestionFromForm } from './questions.ts';

/**
 * Made once, so each version from `asking` has the same question id and differs only in its words
 * and version number.
 */
const question: PreChatQuestion = { ...preChatQuestionFromForm(newPreChatQuestion()), label: 'Where?' };
const asking = (label: string, questionsVersion: number) => ({
  questions: [{ ...question, label }],
  questionsVersion,
});
const settings = {
  enabled: true,
  name: 'Shop',
  greeting: 'Hello!',
  awayText: 'Back soon.',
  origins: [],
  allowedCountries: ['GB'],
  defaultCountry: 'GB',
  countryCheck: 'ok',
  askName: 'optional',
  askEmail: 'optional',
  design: {
    bubble: STANDARD_BUBBLE,
    window: {
      accent: '#1f3a5f',
      theme: 'light',
      corners: 'round',
      size: 'standard',
      font: 'system',
      header: 'initials',
      showRepNames: true,
      quickStarts: [],
    },
  },
  logoPath: null,
  pageUrl: 'http://localhost/lc/shop',
  previewUrl: 'about:blank',
  snippet: '',
  ...asking('Where?', 1),
} satisfies LiveChatSettings;

afterEach(() => {
  act(wipeDevice);
  // The cache is one object shared by both cases; settings left in it by the first could otherwise
  // show up in the second.
  appQueryCache.clear();
  vi.unstubAllGlobals();
});

// The second value is the label expected at the end, in the field and in `saved`: the colleague's
// `When?` or the typed `Who?`.
test.each([
  ['Drop mine and take the newer ones', 'When?'],
  ['Save mine over them', 'Who?'],
])('questions that a colleague saved meanwhile: %s', async (choice, shown) => {
  let saved: LiveChatSettings = settings;
  vi.stubGlobal('fetch', async (path: string, { body }: { body?: string }) => {
    if (path.endsWith('/tree')) return Response.json({ tree: null, version: null });
    if (!path.endsWith('/live-chat')) return Response.json({ items: [], data: [] });
    // For this path, a request without a body counts as a read and one with a body as a save.
    if (!body) return Response.json(saved);
    // An update without `questions` keeps the saved ones. `questionsBasedOn` is taken out here so
    // that it is not spread into the settings below.
    const { questionsBasedOn, questions = saved.questions, ...change } = JSON.parse(body) as LiveChatUpdate;
    if (questionsBasedOn !== undefined && questionsBasedOn !== saved.questionsVersion) {
      return Response.json(
        { error: { code: 'newer_saved', message: 'Others were saved.' } },
        { status: 409 },
      );
    }
    saved = { ...saved, ...(change as object), questions, questionsVersion: saved.questionsVersion + 1 };
    return Response.json(saved);
  });
  render(
    <MemoryRouter>
      <MeProvider me={{ membership: { id: 'ann' } } as Me} refresh={async () => {}}>
        <QueryClientProvider client={appQueryCache}>
          <ToastProvider>
            <LiveChatSettingsPage />
          </ToastProvider>
        </QueryClientProvider>
      </MeProvider>
    </MemoryRouter>,
  );
  const box = (label: string) => screen.findByLabelText<HTMLInputElement>(label);
  fireEvent.change(await box('Question'), { target: { value: 'Who?' } });
  fireEvent.change(await box('Greeting'), { target: { value: 'Good day!' } });
  // The colleague's save: only the stub's state changes, from version 1 to 2, while the page still
  // works from 1. It has to come after the fields were awaited, or the page could load version 2
  // at the start and meet no refusal.
  saved = { ...settings, ...asking('When?', 2) };
  const save = screen.getByRole('button', { name: 'Save' });
  fireEvent.click(save);
  await screen.findByText('Others were saved.');
  expect((await box('Question')).value).toBe('Who?');
  fireEvent.click(screen.getByRole('button', { name: choice }));
  await waitFor(() => expect(screen.queryByText('Others were saved.')).toBeNull());
  expect((await box('Question')).value).toBe(shown);
  // The rest of the page goes with them, or is still to be saved.
  if (shown === 'When?') fireEvent.click(save);
  // The greeting is expected in both cases, so neither choice may lose an edit made outside the
  // questions.
  await waitFor(() => expect(saved).toMatchObject({ greeting: 'Good day!', questions: [{ label: shown }] }));
});
