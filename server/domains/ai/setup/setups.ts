/**
 * Set-ups of the inbox, written from somebody's own words. Nothing of one takes effect until a person has read and approved it:
 * `applying.ts` does it then.
 */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, type Columns, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { everyoneWho } from '#server/domains/people/public/members.ts';
import { needQimo } from '#server/domains/qimo/public/access.ts';
import { engineWork, startWork } from '#server/domains/qimo/public/work.ts';
import { categoriesOf } from '#server/domains/settings/public/categories.ts';
import { teamReplies } from '#server/domains/settings/public/saved-replies.ts';
import { sortingRulesOf } from '#server/domains/settings/public/sorting-rules.ts';
import type {
  QimoSetup,
  SetupApplied,
  SetupContent,
  SetupInList,
  SetupStatus,
  SetupWork,
} from '#shared/records/qimo-setup.ts';
import type { NewSetup, SetupEngineInput, SetupItemChange } from '#shared/rules/qimo-setup.ts';
import { QIMO_WORK_ERRORS, type QimoWorkError } from '#shared/vocabulary/ai-settings.ts';
import { INDUSTRIES, type SetupPart } from '#shared/vocabulary/qimo-setup.ts';
import { profileText } from '../profile/kept-profile.ts';
import { setupRepliesTask, setupTask } from './setup-tasks.ts';

/**
 * `work` tells only of the first half: while the second is being written it is 'idle' and `stage`
 * is 'extending'. The unique index on member and key backs the search in beginSetup, and leaves
 * out rows without a key, of which a member may have many.
 */
export const setupTables = {
  'set-ups in somebody’s own words': `
  create table qimoSetups (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    madeById text not null references memberships on delete cascade,
    clientKey text,                           -- asked twice, it is made once
    createdAt text not null,
    asked text not null,                      -- as JSON
    status text not null default 'draft',     -- approved, archived
    work text not null,                       -- generating, failed, idle
    workError text,
    stage text not null default 'extending',  -- complete
    revision integer not null default 0,
    written text,                             -- as JSON; null until the first half is there
    writtenFor integer,                       -- its revision
    applied text,                             -- what the first application added, as JSON
    appliedAt text,
    document text                             -- as it was approved, as JSON
  ) strict;
  create index setupsOfOrganization on qimoSetups (organizationId, createdAt);
  create unique index askedSetups on qimoSetups (madeById, clientKey) where clientKey is not null;`,
};

/** `leftOut`: names of what they want nothing of, by part. */
type Asked = Pick<NewSetup, 'about' | 'industry'> & {
  /**
   * Empty until somebody asks for a change; the latest one replaces the one before.
   */
  instruction: string;
  /**
   * In lower case, as nameOf gives them, since they are compared with names that an engine may
   * write differently the next time.
   */
  leftOut: Partial<Record<SetupPart, string[]>>;
};
/**
 * What the column `written` holds as JSON. The first half writes all of it with empty replies, and
 * the second fills in `savedReplies` and `varno`.
 */
export type Written = Pick<
  QimoSetup,
  'title' | 'summary' | 'engine' | 'questions' | 'profileDraft' | 'content'
>;

export type SetupRow = {
  id: string;
  organizationId: string;
  madeById: string;
  asked: string;
  status: SetupStatus;
  work: SetupWork;
  workError: QimoWorkError | null;
  stage: 'extending' | 'complete';
  revision: number;
  written: string | null;
  /**
   * It equals `revision` once the first half of this revision is stored. After an instruction it
   * is one behind, which tells a retry that both halves are due.
   */
  writtenFor: number | null;
  applied: string | null;
  appliedAt: string | null;
  document: string | null;
};

export const ownSetup = recordOf<SetupRow>(
  sql`qimoSetups`,
  ofOrganization,
  'This setup is not here any more.',
);

/**
 * Shared by every row that has nothing written yet, so it must not be changed in place. keepItem
 * does change items, but finds none in these empty lists.
 */
const NO_CONTENT: SetupContent = {
  varnoCategories: [],
  varnoRules: [],
  savedReplies: [],
  varno: null,
  forYou: [],
  notPossible: [],
};
const NOTHING: Written = {
  title: '',
  summary: '',
  engine: { demo: false },
  questions: [],
  profileDraft: null,
  content: NO_CONTENT,
};

/**
 * Each call parses anew, so a caller may change the result without touching anybody else's.
 */
export const writtenOf = ({ written }: Pick<SetupRow, 'written'>): Written =>
  written === null ? NOTHING : (JSON.parse(written) as Written);

/**
 * It looks by id alone and does not compare the organization. An id from a request therefore has
 * to pass through ownSetup first, as the routes see to.
 */
export function rowOf(id: string): SetupRow {
  const row = get<SetupRow>(sql`select * from qimoSetups where id = ${id}`);
  if (!row) throw notFound('This setup is not here any more.');
  return row;
}

/**
 * It reads the row again, so after a change in the same write it returns the new state. What was
 * asked and the approved document stay out of the answer.
 */
export function setupWith(id: string): QimoSetup {
  const row = rowOf(id);
  const { status, work, workError, stage, revision, applied, appliedAt } = row;
  return {
    id,
    status,
    work,
    workError,
    stage,
    revision,
    ...writtenOf(row),
    varnoApplied: applied === null ? null : (JSON.parse(applied) as SetupApplied),
    varnoAppliedAt: appliedAt,
  };
}

/**
 * Two made at the same moment are ordered by rowid, so the later one still comes first.
 */
export const setupsOf = ({ organizationId }: Member): SetupInList[] =>
  all(
    sql`select id, status, work from qimoSetups where organizationId = ${organizationId}
        order by createdAt desc, rowid desc limit 50`,
  );

/** Part of a write: nobody else sees set-ups. */
const tellManagers = (organizationId: string) =>
  emit({ membershipIds: everyoneWho('varno.manage', organizationId) }, { type: 'settings' });

/** Part of a write. */
export function changeSetup(
  { id, organizationId }: Pick<SetupRow, 'id' | 'organizationId'>,
  columns: Columns<'qimoSetups'>,
): void {
  // Every change of a row should come through here, or open pages do not learn of it. beginSetup
  // archives and inserts directly, and so calls tellManagers itself.
  update('qimoSetups', columns, sql`id = ${id}`);
  tellManagers(organizationId);
}

/** The half that is to be written now. */
function writeOn(
  { id, organizationId, revision, asked }: SetupRow,
  half: 'first' | 'second',
  member: Member,
): void {
  const whose = { organizationId, membershipId: member.membershipId };
  // Id, revision and wording are what `current` later compares with the row. Callers that change
  // one of them must therefore read the row again before they call this, or the work is out of
  // date from the start.
  startWork(half === 'first' ? writingFirst : writingSecond, { id, revision, asked }, whose);
}

/**
 * The same key from the same member gives back the set-up made before, rewritten only if the wish
 * differs and nobody has gone on with it. Otherwise a new draft takes the place of the old one.
 * All of it is one write, so two requests cannot leave two drafts.
 */
export function beginSetup(member: Member, { about, industry }: NewSetup, clientKey?: string): QimoSetup {
  needQimo(member);
  const { organizationId, membershipId: madeById } = member;
  return write(() => {
    const same = get<{ id: string }>(
      sql`select id from qimoSetups where madeById = ${madeById} and clientKey = ${clientKey}`,
    );
    const asked: Asked = { about, industry, instruction: '', leftOut: {} };
    if (same) {
      const row = rowOf(same.id);
      const wished = JSON.parse(row.asked) as Asked;
      const isChanged = wished.about !== about || wished.industry !== industry;
      // Its first answer got lost, and they have written on since.
      if (isChanged && row.status === 'draft' && row.revision === 0) {
        // The revision stays 0 here, so `writtenFor` has to be cleared. Left at 0 it would count
        // as written, and a retry after a failure would go straight to the second half, with
        // categories for the old wish.
        const anew = { work: 'generating', workError: null, writtenFor: null };
        changeSetup(row, { asked: JSON.stringify(asked), ...anew });
        writeOn(rowOf(row.id), 'first', member);
      }
      return setupWith(same.id);
    }
    // Drafts belong to the organization, so one of a colleague is archived too. Work still running
    // for it comes to nothing, because `current` wants a draft; `work` is set to 'idle' as nobody
    // will do it later.
    run(sql`update qimoSetups set status = 'archived', work = 'idle'
        where organizationId = ${organizationId} and status = 'draft'`);
    const id = randomUUID();
    insert('qimoSetups', {
      id,
      organizationId,
      madeById,
      clientKey,
      createdAt: now(),
      asked: JSON.stringify(asked),
      work: 'generating',
    });
    // Read back, because revision, status and stage come from the defaults of the table.
    writeOn(rowOf(id), 'first', member);
    tellManagers(organizationId);
    return setupWith(id);
  });
}

const conflict = (message: string) => new Refusal(409, 'changed', message);

/** Without an instruction, what failed is tried again. */
export function improveSetup(member: Member, id: string, instruction?: string): QimoSetup {
  needQimo(member);
  return write(() => {
    const row = rowOf(id);
    const asked = JSON.parse(row.asked) as Asked;
    if (row.status !== 'draft')
      throw conflict('This setup was applied already. Start a new one to change it.');
    // The answer to the first press was lost.
    if (row.work === 'generating' && (instruction ?? asked.instruction) === asked.instruction)
      return setupWith(id);
    // Between the halves `work` is 'idle' and `stage` 'extending': an instruction has to wait
    // then, while a call without one simply gets the set-up as it is. If the second half failed,
    // an instruction is welcome and starts both anew.
    if (row.work === 'generating' || (instruction && row.stage === 'extending' && row.work !== 'failed')) {
      throw conflict('This setup is still being written. You can change it once it is ready.');
    }
    if (instruction) {
      // This has to happen before the rewrite, which replaces the content and with it the marks of
      // what was left out.
      const leftOut = stillLeftOut(asked.leftOut, writtenOf(row).content);
      // The higher revision does two things: a half still under way no longer matches `current`,
      // and `writtenFor` no longer matches the row. From revision 0 written for 0 it goes to
      // revision 1 written for 0, so a retry starts with the first half.
      changeSetup(row, {
        asked: JSON.stringify({ ...asked, instruction, leftOut } satisfies Asked),
        revision: row.revision + 1,
        work: 'generating',
        workError: null,
      });
      writeOn(rowOf(id), 'first', member);
    } else if (row.work === 'failed') {
      // If only the replies failed, the categories stay and just the second half is asked again.
      // `work` is then 'idle' and not 'generating', so that keepItem goes on accepting choices
      // meanwhile.
      const half = isFirstWritten(row) ? 'second' : 'first';
      changeSetup(row, { work: half === 'first' ? 'generating' : 'idle', workError: null });
      writeOn(rowOf(id), half, member);
    }
    return setupWith(id);
  });
}

/** Of this revision, and not of one before. */
const isFirstWritten = ({ writtenFor, revision }: SetupRow): boolean => writtenFor === revision;

type Named = { name?: string; include: boolean };

/** The sharing, signature and automatic reply have no name of their own. */
const nameOf = ({ name = 'varno' }: Named): string => name.toLowerCase();

/**
 * Makes a list of `varno` too, so that each part can be walked in the same way. The spread also
 * brings `forYou` and `notPossible` along, which the type does not show; stillLeftOut has to
 * filter them out, as they have no `include`.
 */
const itemsOf = (content: SetupContent): Record<SetupPart, readonly Named[]> => ({
  ...content,
  varno: content.varno ? [content.varno] : [],
});

/** What they left out before and what is not suggested now may come again. */
function stillLeftOut(before: Asked['leftOut'], content: SetupContent): Asked['leftOut'] {
  const items = itemsOf(content);
  const parts = Object.keys(items).filter(
    (part): part is SetupPart => part !== 'forYou' && part !== 'notPossible',
  );
  return Object.fromEntries(
    parts.map((part) => {
      const kept = items[part].filter(({ include }) => include).map(nameOf);
      const left = items[part].filter(({ include }) => !include).map(nameOf);
      // A name stays left out until it is suggested again and kept. With 'payroll' and 'forms'
      // from before, Payroll now kept and Quotes now left out, the result is 'forms' and 'quotes'.
      // The Set holds a name once that was left out both times.
      return [part, [...new Set([...(before[part] ?? []), ...left])].filter((name) => !kept.includes(name))];
    }),
  );
}

const MOST_NAMES = 200;
/**
 * Bounds what goes to the engine: at most 200 names, each cut to 200 characters.
 */
const namesOf = (items: readonly { name: string }[]) =>
  items.slice(0, MOST_NAMES).map(({ name }) => name.slice(0, 200));

/** The person's own words, and otherwise names alone: the page promises no more. */
function recordFor({ organizationId, ...row }: SetupRow): SetupEngineInput {
  // The row holds the key of the industry, and the engine gets its name. A key that is no longer
  // in INDUSTRIES becomes null, as if none had been chosen.
  const { about, industry, instruction, leftOut } = JSON.parse(row.asked) as Asked;
  const { varnoCategories, varnoRules, savedReplies } = writtenOf(row).content;
  const mailboxes = all<{ name: string }>(
    sql`select name from mailboxes where organizationId = ${organizationId} and removedAt is null order by name`,
  );
  // `leftOut` loses its parts here, so the engine sees one plain list. The parts count again when
  // the reply comes, where `suggested` compares each kind with its own names only.
  return {
    version: 1,
    about,
    industry: INDUSTRIES.find(({ key }) => key === industry)?.name ?? null,
    instruction,
    profile: profileText(organizationId).slice(0, 6000).toWellFormed(),
    has: {
      categories: namesOf(categoriesOf(organizationId)),
      rules: namesOf(sortingRulesOf(organizationId)),
      savedReplies: namesOf(teamReplies(organizationId)),
      mailboxes: namesOf(mailboxes),
    },
    earlier: {
      categories: namesOf(varnoCategories),
      rules: namesOf(varnoRules),
      savedReplies: namesOf(savedReplies),
    },
    leftOut: Object.values(leftOut).flat().slice(0, MOST_NAMES),
  };
}

/**
 * What a piece of work was started for. If the row differs in any of it, or is no draft any more,
 * `current` finds nothing and the work is dropped without a trace.
 */
type Half = Pick<SetupRow, 'id' | 'revision' | 'asked'>;

/** Somebody may have begun another one meanwhile, or changed this one. */
const current = ({ id, revision, asked }: Half): SetupRow | undefined =>
  get(
    sql`select * from qimoSetups where id = ${id} and revision = ${revision} and asked = ${asked} and status = 'draft'`,
  );

/** Numbers them, and keeps out what they left out. Without a name it is nothing. */
const suggested = <Item extends { name: string; why: string }>(
  items: readonly Item[],
  letter: string,
  leftOut: readonly string[] = [],
) =>
  items
    .filter(({ name }) => name !== '')
    .map((item, place) => ({
      ...item,
      id: `${letter}${place + 1}`,
      include: !leftOut.includes(item.name.toLowerCase()),
    }));

const leftOutOf = ({ asked }: SetupRow) => (JSON.parse(asked) as Asked).leftOut;

/**
 * A failure of outdated work must not mark the newer one as failed, hence the look at `current`.
 * What was written before stays. A code with a text of its own is kept, 'internal' becomes null,
 * and any other becomes 'interrupted'.
 */
function failSetup(half: Half, why: Refusal): void {
  const row = current(half);
  if (!row) return;
  const isKnown = Object.hasOwn(QIMO_WORK_ERRORS, why.code);
  const workError = isKnown ? why.code : why.code === 'internal' ? null : 'interrupted';
  changeSetup(row, { work: 'failed', workError });
}

/**
 * Asking takes time and happens before the returned function, which does the storing. So the row
 * is checked twice: first to spare a needless question, then because somebody may have changed,
 * approved or replaced the set-up meanwhile.
 */
const writingFirst = engineWork(
  'categories and rules of a set-up',
  async (half: Half, { ask, member }) => {
    const asked = current(half);
    if (!asked) return () => {};
    const reply = await ask(setupTask, recordFor(asked));
    return () => {
      const row = current(half);
      // The second half is started in the name of the member, so without one nothing is stored.
      if (!row || !member) return;
      const leftOut = leftOutOf(row);
      const { title, summary, questions, profile, categories, rules, forYou, notPossible, engine } = reply;
      // A rule needs at least one condition with a value. Of the conditions '' and 'invoice' the
      // rule survives here, and loses the empty one further down.
      const usable = rules.filter(({ conditions }) => conditions.some(({ value }) => value !== ''));
      // Built from nothing, not from the old content: the replies and `varno` of an earlier
      // revision disappear until the second half brings new ones.
      const written: Written = {
        title: title || 'Your inbox',
        summary,
        engine: { demo: engine.demo },
        questions: questions.filter(Boolean),
        profileDraft: profile ?? null,
        content: {
          ...NO_CONTENT,
          varnoCategories: suggested(categories, 'c', leftOut.varnoCategories),
          varnoRules: suggested(usable, 'r', leftOut.varnoRules).map((rule) => ({
            ...rule,
            conditions: rule.conditions.filter(({ value }) => value !== ''),
            category: rule.category || null,
            priority: rule.priority ?? null,
            status: rule.status ?? null,
          })),
          forYou: forYou.filter(Boolean),
          notPossible: notPossible.filter(({ asked }) => asked !== ''),
        },
      };
      changeSetup(row, {
        written: JSON.stringify(written),
        writtenFor: row.revision,
        work: 'idle',
        stage: 'extending',
      });
      // The row from before the change will do, because id, revision and wording are the same as
      // before.
      writeOn(row, 'second', member);
    };
  },
  failSetup,
);

const writingSecond = engineWork(
  'replies of a set-up',
  async (half: Half, { ask }) => {
    const asked = current(half);
    if (!asked) return () => {};
    const { savedReplies, varno } = await ask(setupRepliesTask, recordFor(asked));
    return () => {
      const row = current(half);
      if (!row) return;
      const leftOut = leftOutOf(row);
      // Of the first half, somebody may have left something out meanwhile.
      const written = writtenOf(row);
      const hasText = savedReplies.filter(({ text }) => text !== '');
      // A text for closed hours alone is not enough to make a suggestion of it.
      const isAnything =
        varno && (varno.shareEvenly || varno.signature || varno.hours || varno.acknowledgement);
      // The spread keeps the first half as it is now, with the choices made while the replies were
      // being written. `varno` has the fixed id 'varno', and any entry under that part in
      // `leftOut` means it was left out.
      const content: SetupContent = {
        ...written.content,
        savedReplies: suggested(hasText, 's', leftOut.savedReplies),
        varno: isAnything
          ? { ...varno, hours: varno.hours ?? null, id: 'varno', include: !leftOut.varno?.length }
          : null,
      };
      changeSetup(row, { written: JSON.stringify({ ...written, content }), stage: 'complete', work: 'idle' });
    };
  },
  failSetup,
);

/**
 * Marks one suggestion as wanted or not. That is possible while the replies are still coming, but
 * not during a rewrite: ids such as c1 are given anew each time, so the choice could land on
 * something else.
 */
export function keepItem(id: string, { part, id: itemId, include }: SetupItemChange): QimoSetup {
  return write(() => {
    const row = rowOf(id);
    if (row.status !== 'draft') throw conflict('This setup was applied already.');
    if (row.work === 'generating') throw conflict('This setup is being rewritten just now.');
    const written = writtenOf(row);
    const { content } = written;
    // `varno` can be null, which the list then holds and `one?.id` passes over. The item found is
    // part of `written` itself and no copy, so setting `include` on it changes what is stored
    // below.
    const item = [...(part === 'varno' ? [content.varno] : content[part])].find((one) => one?.id === itemId);
    if (!item) throw notFound('This suggestion is not here any more.');
    item.include = include;
    changeSetup(row, { written: JSON.stringify(written) });
    return setupWith(id);
  });
}
