/*
 * Lets a visitor onto a board by link or code with a name, then shows the board at the same
 * address. The form sends the request, and the key and board id from the answer go into the state
 * of the current history entry. The page reads that state at each render: with it, the board is
 * shown, without it, the form. Losing the board clears the state, which brings the form back.
 */
import { useMutation } from '@tanstack/react-query';
import { type SubmitEvent, useEffect, useRef, useState } from 'react';
import { useLocation, useNavigate, useParams } from 'react-router';
import type { JoinedBoard } from '#shared/records/boards.ts';
import type { JoinRequest } from '#shared/rules/boards.ts';
import { normalizeBoardCode } from '#shared/vocabulary/boards.ts';
import { inEnglish } from '#shared/words.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import joinForm from '#web/foundation/look/join-form.module.css';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { AuthCard, useDocumentTitle } from '#web/foundation/ui/page.tsx';
import { translate, useLanguage } from '#web/foundation/words.ts';
import { boardRootRequest } from '../board-client.ts';
import style from './join-board-page.module.css';

const displayNameKey = 'varno.lumra.name';
/**
 * Compared with the normalized code, not with what stands in the field, which takes up to 10
 * characters.
 */
const CODE_LENGTH = 8;

function Opening() {
  return (
    <div className={style.opening}>
      <Loading label={translate('Opening the board...')} />
    </div>
  );
}
const BoardView = onDemand(async () => (await import('../screen/board-view.tsx')).BoardView, <Opening />);

/** What stays with this entry of the tab's history, also when the page is loaded anew or the phone dropped it. */
type Kept = { joined?: { key: string; boardId: string } } | null;

/** Anybody comes to a board with its link or code and a name. */
export function JoinBoardPage() {
  useLanguage();
  const navigate = useNavigate();
  // An entry without state holds null, hence the optional access; the form is then shown.
  const joined = (useLocation().state as Kept)?.joined;
  useDocumentTitle(translate('Join a board'));
  // While they type, the board's own code comes.
  useEffect(() => void BoardView.preload().catch(() => {}), []);
  // `replace` overwrites the current entry, so Back does not lead from the board to the form that
  // was just sent. The path '.' stays on the same route.
  const keep = (state: Kept) => void navigate('.', { replace: true, state });
  if (joined) {
    return (
      <main className={style.board}>
        <BoardView
          publicMode
          boardKey={joined.key}
          boardId={joined.boardId}
          // They were taken off it since, or it is gone.
          onGone={() => keep(null)}
        />
      </main>
    );
  }
  return <JoinForm onJoined={({ key, board }) => keep({ joined: { key, boardId: board.id } })} />;
}

function JoinForm({ onJoined }: { onJoined: (joined: JoinedBoard) => void }) {
  // The route without a key in its path leaves this undefined, and only then is the code field
  // shown and required.
  const { key: linkKey } = useParams();
  const needsCode = linkKey === undefined;
  const [code, setCode] = useState('');
  // Passed as a function, so the device is read on the first render only and not at each
  // keystroke.
  const [name, setName] = useState(() => readFromDevice(displayNameKey) ?? '');
  /** Until the answer is there, it is the same person, whatever name they give: the server makes their key to the board from it. */
  const clientKey = useRef(newClientKey());
  const joining = useMutation({
    mutationFn: (request: JoinRequest) => boardRootRequest<JoinedBoard>('/join', { body: request }),
    onSuccess: (joined, request) => {
      // Stored only once the join has succeeded, and as it was sent: trimmed, even if the field
      // has been edited since.
      keepOnDevice(displayNameKey, request.name);
      onJoined(joined);
    },
  });
  // A key from the link is used as it came; only a typed code is normalized.
  const key = linkKey ?? normalizeBoardCode(code);
  const shownName = name.trim();
  // By link, a name that is not just spaces is enough. By code, seven characters after normalizing
  // keep the button disabled. A request under way blocks a second one.
  const canJoin = shownName !== '' && (!needsCode || key.length === CODE_LENGTH) && !joining.isPending;
  const submit = (event: SubmitEvent) => {
    // Without this the browser would send the form itself and load the page anew.
    event.preventDefault();
    if (canJoin) joining.mutate({ key, name: shownName, clientKey: clientKey.current });
  };
  const title = needsCode ? translate('Join a board with a code') : translate('Join a board');
  return (
    <AuthCard title={title}>
      <form noValidate className={joinForm.form} onSubmit={submit}>
        {needsCode && (
          <TextField
            label={translate('Code on the screen')}
            placeholder={inEnglish('WDRK AWQ7')}
            maxLength={10}
            autoCapitalize="characters"
            autoComplete="off"
            autoCorrect="off"
            spellCheck={false}
            autoFocus
            className={joinForm.code}
            value={code}
            onChange={({ target }) => setCode(target.value)}
          />
        )}
        <TextField
          label={translate('Your name on the board')}
          maxLength={40}
          autoComplete="nickname"
          autoFocus={!needsCode}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
        {joining.error && (
          <Notice kind="error">
            {joining.error.message || translate('This board is not open to visitors right now.')}
          </Notice>
        )}
        <Button type="submit" size="lg" block disabled={!canJoin} busy={joining.isPending}>
          {translate('Join')}
        </Button>
        <p>
          {translate(
            'No account needed. The host sees the name you type, and can remove anyone. Nothing else about you is kept.',
          )}
        </p>
      </form>
    </AuthCard>
  );
}
