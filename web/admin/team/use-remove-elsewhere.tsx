/*
 * Lets the user pick other apps from which a person should be removed, asks those apps, and
 * reports what became of it. The query gives the apps and the local ticks narrow them to the
 * picked ones, which send turns into one request. What that request answers goes to a follower
 * that checks the status at intervals and tells each outcome in a toast. The follower stops when
 * all are settled, when its checks are used up, or when the component is gone.
 */
import { useQuery } from '@tanstack/react-query';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { ElsewhereApp } from '#shared/records/team.ts';
import controls from '#web/foundation/look/controls.module.css';
import { errorText } from '#web/foundation/ui/errors.ts';
import fields from '#web/foundation/ui/fields.module.css';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { elsewhereAppLabel, elsewhereReason, elsewhereTargetKey } from './elsewhere-words.ts';
import {
  elsewhereQuery,
  type RequestedRemoval,
  readElsewhereAgain,
  readRemovals,
  removeElsewhere,
} from './queries.ts';

export type Leaver = { id: string; displayName: string };

type RemoveElsewhere = {
  apps: readonly ElsewhereApp[];
  /** How many are ticked. */
  picked: number;
  /** The tick list, for a dialog. */
  choice: ReactNode;
  /** Asks the ticked apps to remove the person. Answers how many were asked. */
  send: () => Promise<number>;
};

/**
 * One shared empty list, so that apps keeps the same identity from render to render while there is
 * no data.
 */
const NO_APPS: readonly ElsewhereApp[] = [];

/** The maker's other apps in which somebody is at work, to take them out there too. */
export function useRemoveElsewhere(leaver: Leaver | null): RemoveElsewhere {
  const toast = useToast();
  const follow = useFollowRemovals();
  const { data: apps = NO_APPS } = useQuery(elsewhereQuery(leaver?.id));
  // The ticks are stored together with the id of the person they were made for.
  const [ticked, setTicked] = useState<{ of?: string | undefined; keys: readonly string[] }>({ keys: [] });
  // Ticks made for somebody else count as none. With ticks of m1 and a leaver m2, keys is empty at
  // once, without an effect to reset the state.
  const keys = ticked.of === leaver?.id ? ticked.keys : [];
  // Ticks are checked against the present list, so an app that has become pending since it was
  // ticked is neither counted nor asked again.
  const picked = apps.filter(
    (app) => app.canRemove && !app.pending && keys.includes(elsewhereTargetKey(app)),
  );
  // Builds on keys, not on the stored ticks, so the first tick for a new person starts a new list
  // under their id.
  const toggle = (key: string) =>
    setTicked({
      of: leaver?.id,
      keys: keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key],
    });

  // Does not reject when the request fails: the failure becomes an error toast and the answer 0.
  // Callers rely on this, since the removal from the team has already happened when the team page
  // calls it.
  async function send(): Promise<number> {
    if (!leaver || picked.length === 0) return 0;
    const { id, displayName: name } = leaver;
    try {
      const targets = picked.map(({ product, orgId }) => ({ product, orgId }));
      const requested = await removeElsewhere(id, targets);
      // Names the apps that the answer lists, which need not be all that were sent.
      const names = requested.map(({ app }) => app).join(translate(' and '));
      if (requested.length > 0) toast(translate('Asked {apps} to remove {name}', { apps: names, name }));
      follow(name, requested);
      return requested.length;
    } catch (error) {
      const why = errorText(error);
      toast(translate('{name} was not removed from the other apps: {why}', { name, why }), 'error');
      return 0;
    }
  }

  // Falsy without a leaver or without apps, which React renders as nothing, so a dialog can
  // include it unconditionally.
  const choice = leaver && apps.length > 0 && (
    <AppChoice name={leaver.displayName} apps={apps} keys={keys} onToggle={toggle} />
  );
  return { apps, picked: picked.length, choice, send };
}

type AppChoiceProps = {
  name: string;
  apps: readonly ElsewhereApp[];
  keys: readonly string[];
  onToggle: (key: string) => void;
};

const AppChoice = ({ name, apps, keys, onToggle }: AppChoiceProps) => (
  <fieldset className={fields.field}>
    <legend>{translate('{name} also uses your Suite in:', { name })}</legend>
    <div className={controls.choices}>
      {apps.map((one) => {
        const [key, app] = [elsewhereTargetKey(one), elsewhereAppLabel(one)];
        // Pending is looked at first, so an app that was already asked says so even if it could
        // not be asked from here.
        if (one.pending) {
          return (
            <p key={key} className={fields.hint}>
              {translate('{app}: already asked to remove them.', { app })}
            </p>
          );
        }
        if (!one.canRemove) {
          return (
            <p key={key} className={fields.hint}>
              {translate('{app}: remove them there yourself.', { app })}
            </p>
          );
        }
        // Only apps that reach this point get a checkbox, by the same two conditions that picked
        // uses.
        return (
          <label key={key} className={controls.choice}>
            <input type="checkbox" checked={keys.includes(key)} onChange={() => onToggle(key)} />
            <span>{translate('Also remove them from {app}', { app })}</span>
          </label>
        );
      })}
    </div>
    <p className={fields.hint}>
      {translate('Each app removes them only if you are an Owner or Administrator there too.')}
    </p>
  </fieldset>
);

/**
 * Check n starts about 2000 + (n − 1) × 3000 ms after the request, plus the time that earlier
 * checks took to answer. The fortieth and last is thus due after about two minutes.
 */
const FIRST_CHECK_MS = 2000;
const CHECKS_APART_MS = 3000;
const MOST_CHECKS = 40;

/** Tells what became of each removal, for as long as the part of the page that asked is there. */
function useFollowRemovals(): (name: string, requested: readonly RequestedRemoval[]) => void {
  const toast = useToast();
  const gone = useRef<AbortController>(undefined);
  // The controller is made in the effect, not during render, so that a component mounted again
  // gets one that is not yet aborted.
  useEffect(() => {
    const leaving = new AbortController();
    gone.current = leaving;
    return () => leaving.abort();
  }, []);

  return (name, requested) => {
    const ids = requested.map(({ id }) => id);
    // Belongs to this one request, so two removals sent one after the other are followed
    // independently.
    const told = new Set<string>();
    const { signal } = gone.current ?? {};
    const check = async (tries: number) => {
      if (signal?.aborted) return;
      // A failed read counts as an empty answer: it uses up one try, and the next check follows as
      // usual.
      const removals = await readRemovals(ids).catch(() => []);
      // The component may have gone while the answer was on its way, so the signal is looked at
      // again before any toast.
      if (signal?.aborted) return;
      for (const { id, app, status, reason } of removals) {
        // Settled removals come back in every later answer, and told keeps each from being
        // announced twice.
        if (status === 'pending' || told.has(id)) continue;
        told.add(id);
        if (status === 'removed') toast(translate('{name} is removed from {app} too', { name, app }));
        else {
          const why = elsewhereReason(reason);
          toast(translate('{name} is still in {app}: {why}', { name, app, why }), 'error');
        }
      }
      void readElsewhereAgain();
      // The next check is set only after this one has finished, so slow answers never overlap.
      if (told.size < ids.length && tries < MOST_CHECKS) {
        setTimeout(() => void check(tries + 1), CHECKS_APART_MS);
      }
    };
    if (ids.length > 0) setTimeout(() => void check(1), FIRST_CHECK_MS);
  };
}
