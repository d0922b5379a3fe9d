/*
 * Suggests commands while a name is typed after "/", runs them, and shows what they answer. The
 * composer reports the caret through `follow`, which sets the typed name and so the matches;
 * picking one, or sending a text that `runTyped` recognises, leads to `run`. That empties the box
 * first, then hands the words to an app, a dialog or a command's own `run`, and gives them back
 * with a reason on failure. Notes from this session live in state here, while late answers of apps
 * come from a query, and both are shown in one list.
 */
import { useQuery } from '@tanstack/react-query';
import { SquareTerminal } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, type RefObject, useState } from 'react';
import { useNavigate } from 'react-router';
import type { ChatCommand, Conversation } from '#shared/records/chat.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { editBox } from '#web/foundation/compose/edit-box.ts';
import { useSuggestions } from '#web/foundation/compose/use-suggestions.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useIsGuest } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { errorText } from '#web/foundation/ui/errors.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import type { MessageSender } from '../../data/use-message-sender.ts';
import { features } from '../../features.ts';
import type { Command } from '../../public/in-chat.ts';
import { commandsQuery, commandWords } from '../queries.ts';
import { emptyBox, giveBack, type UnsentStore } from '../unsent-message.ts';
import { useAppCommands, useLateAnswers } from './app-answers.tsx';
import { type CommandNote, CommandNotes } from './command-notes.tsx';
import style from './commands.module.css';
import { ownCommands } from './own-commands.tsx';
import { findCommandQuery, matchCommands, parseSlashCommand } from './parse-command.ts';

/**
 * A later entry replaces an earlier one of the same name, so a command of a feature wins over one
 * in `ownCommands`.
 */
const known = new Map<string, Command>([
  ...Object.entries(ownCommands),
  ...features.flatMap(({ commands = {} }) => Object.entries(commands)),
]);

/**
 * When a further note comes, the oldest goes.
 */
const MOST_NOTES = 3;

type Given = {
  box: RefObject<HTMLTextAreaElement | null>;
  store: UnsentStore;
  conversation: Conversation;
  sender: MessageSender;
  people: readonly NamedPerson[];
  /** Sends what the box holds, or runs it. */
  send: () => void;
};

/** What one can do by typing "/" and a name into the composer. */
export function useCommands({ box, store, conversation, sender, people, send }: Given) {
  const toast = useToast();
  const tellFailure = useFailureToast();
  const navigate = useNavigate();
  const isGuest = useIsGuest();
  const { data: listed } = useQuery({ ...commandsQuery, enabled: !isGuest });
  const place = { conversation, inThread: sender.parentId !== null };
  const here = { conversationId: conversation.id, parentId: sender.parentId };
  const askApp = useAppCommands(here);
  // Late answers are asked for only once the list has come and holds a command of an app.
  const late = useLateAnswers(here, listed?.some(({ app }) => app) ?? false);
  // A command of an app is usable everywhere but in a ticket. Others are asked through `isUsable`;
  // one without that test, or one that `known` does not have, counts as usable, so that `run` can
  // say it is not ready.
  const usableAmong = (commands: readonly ChatCommand[]) =>
    commands.filter(({ name, app }) =>
      app ? conversation.kind !== 'ticket' : (known.get(name)?.isUsable?.(place) ?? true),
    );

  // The name typed so far, in lower case. An empty string means just "/" and lists commands; null
  // means no list.
  const [typed, setTyped] = useState<string | null>(null);
  const matches = typed === null ? [] : matchCommands(usableAmong(listed ?? []), typed);
  const { restart, ...suggestions } = useSuggestions(matches, {
    label: translate('Commands'),
    keyOf: ({ name }) => name,
    row: (command) => <CommandRow command={command} />,
    onPick: pick,
    onClose: () => setTyped(null),
    status: (n) =>
      n === 1
        ? translate('1 command. Use the arrow keys and Enter.')
        : translate('{n} commands. Use the arrow keys and Enter.', { n }),
  });

  const [notes, setNotes] = useState<readonly CommandNote[]>([]);
  const tell = (text: ReactNode) =>
    setNotes((old) => [...old, { id: newClientKey(), text }].slice(-MOST_NOTES));
  const [dialog, setDialog] = useState<ReactNode>(null);

  // A short command needs no words and runs at once. For another, the box gets "/topic " with the
  // caret at the end, ready for the words.
  function pick({ name, app }: ChatCommand) {
    setTyped(null);
    if (!app && known.get(name)?.isShort) void run(name, '');
    else if (box.current) {
      const start = `/${name} `;
      editBox(box.current, () => ({ text: start, start: start.length, end: start.length }));
      setTyped(null);
    }
  }

  async function run(name: string, words: string) {
    // Emptied before the first `await`, so that whatever is typed while the command runs is a new
    // text. `written` keeps the old one for `fail` and for its tagged people.
    const written = emptyBox(store);
    /** Where the writer has begun something else meanwhile, the note keeps the words. */
    const fail = (why: ReactNode) =>
      tell(giveBack(store, written) ? why : [why, <blockquote key="words">{written.text}</blockquote>]);

    let all: readonly ChatCommand[] = [];
    // For a guest the list is not fetched. Without one, a name ends as an unknown command.
    try {
      // Some type faster than the list comes.
      all = listed ?? (isGuest ? [] : await appQueryCache.ensureQueryData(commandsQuery));
    } catch (error) {
      fail(errorText(error));
      return;
    }
    const usable = usableAmong(all);
    const chosen = usable.find((one) => one.name === name);
    const command = known.get(name);
    if (!chosen) {
      // A name that is in the full list but not among the usable ones exists, just not here.
      fail(
        all.some((one) => one.name === name)
          ? translate('/{name} can’t be used here.', { name })
          : unknownCommand(name),
      );
    } else if (chosen.app) {
      try {
        const note = await askApp(chosen, words);
        // There is no note when the app's answer was posted, so nothing is told.
        if (note) tell(note);
      } catch (error) {
        fail(errorText(error));
      }
    } else if (!command) {
      // The list names it, but no entry in `known` can run it.
      fail(translate('/{name} is not ready here yet.', { name }));
    } else if ('Dialog' in command) {
      const { Dialog, whyNot } = command;
      try {
        // `whyNot` may refuse before the dialog opens; its reason is shown and the words go back
        // into the box.
        const reason = await whyNot?.();
        if (reason) fail(reason);
        else setDialog(<Dialog conversation={conversation} text={words} onClose={() => setDialog(null)} />);
      } catch (error) {
        fail(errorText(error));
      }
    } else {
      // Starts the sending and does not wait for it, so the command can end before the message has
      // gone out.
      const say = (text: string) => void sender.send({ text });
      const given = { conversation, text: words, people, tagged: written.tagged, commands: usable, say };
      try {
        // A command may return nothing, which counts as a result without toast, note or path.
        const result = (await command.run(given)) ?? {};
        const { undo } = result;
        if (result.toast) {
          // Undo is pressed after `run` has ended, so its failure gets a toast of its own instead
          // of going through `fail`.
          toast(
            result.toast,
            'ok',
            undo && { label: translate('Undo'), onClick: () => void undo().catch(tellFailure) },
          );
        }
        if (result.note) tell(result.note);
        // Not when they have gone elsewhere meanwhile.
        if (result.leadsTo && box.current) void navigate(result.leadsTo);
      } catch (error) {
        fail(errorText(error));
      }
    }
  }

  return {
    ...suggestions,
    onKeyDown: (event: KeyboardEvent) => {
      const { isComposing } = event.nativeEvent;
      // True when "/mute" stands there in full, also while "unmute" is in the list. Without this,
      // Enter would go to the suggestions and could pick the marked row instead.
      const isWhole = matches.some(({ name }) => name === typed);
      // Enter runs a name that is typed out, whatever the list has before it and whichever key sends.
      if (!isWhole || event.key !== 'Enter' || event.shiftKey || isComposing) {
        // Shift+Enter and the Enter that ends an input method's composition must not run anything.
        return suggestions.onKeyDown(event);
      }
      event.preventDefault();
      setTyped(null);
      send();
      return true;
    },
    follow: (place: number | null) => {
      // A null place closes the list. Otherwise the text is read from the store, so it must be up
      // to date before this is called.
      setTyped(place === null ? null : findCommandQuery(store.get().text, place));
      restart();
    },
    /** Runs the text of the box when it is a command, and answers whether it was. */
    runTyped: (): boolean => {
      const { text } = store.get();
      // The raw text must begin with "/", while the parser gets it trimmed. So " /mute" with a
      // space in front is a message, as the note for unknown commands promises.
      const command = text.startsWith('/') && parseSlashCommand(text.trim());
      if (!command) return false;
      setTyped(null);
      // Not awaited: true means that the text was taken as a command, not that it worked. A
      // failure shows up later as a note.
      void run(command.name, command.text);
      return true;
    },
    notes: (
      <CommandNotes
        notes={[...late.notes, ...notes]}
        onDismiss={(id) => {
          // A late answer is put away through its mutation, a note of this session just leaves the
          // state. The id tells which of the two it is.
          if (late.notes.some((note) => note.id === id)) late.putAway(id);
          else setNotes((old) => old.filter((note) => note.id !== id));
        }}
      />
    ),
    dialog,
  };
}

const unknownCommand = (name: string) => (
  <>
    {translate('There is no')} <b dir="ltr">/{name}</b> {translate('command. Type')} <kbd>/</kbd>{' '}
    {translate('to see them all, or start with a space to send this as a message.')}
  </>
);

function CommandRow({ command }: { command: ChatCommand }) {
  const { name, app } = command;
  const { description, usageHint } = commandWords(command);
  return (
    <>
      {(!app && known.get(name)?.icon) || <SquareTerminal />}
      <span className={classes(text.clip, style.name)}>
        <b dir="ltr">/{name}</b> {usageHint && <span className={style.hint}>{usageHint}</span>}
      </span>
      <small className={classes(text.clip, style.about)} title={description}>
        {description}
      </small>
      {app && (
        <span title={translate('From {name}', { name: app.name })}>
          <Badge>{app.name}</Badge>
        </span>
      )}
    </>
  );
}
