/*
 * Lets the person filter the catalogue, pick a game and then set what it needs: options for a
 * group game, an opponent for the others. The picked game, opponent and options live in the shared
 * invitation and change through its `change`; only the category filter is local. The chosen place
 * works back on the catalogue, because `isAllowed` removes games that cannot be played there. The
 * tab does not send anything itself.
 */
import { useEffect, useId, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { classes } from '#web/foundation/look/classes.ts';
import { prefersReducedMotion } from '#web/foundation/look/reduced-motion.ts';
import text from '#web/foundation/look/text.module.css';
import { RadioChoices } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import {
  categoryOf,
  dailyRecessCategory,
  dailyRecessPuzzles,
  type GameKind,
  gameAbout,
  gameName,
  gamePlayersText,
  isGroupGame,
  recessCategories,
  recessGameIcons,
} from '../catalogue.ts';
import { RecessIcon } from '../recess-icon.tsx';
import { CategoryTiles, Tile } from '../tiles.tsx';
import { GroupOptions } from './group-options.tsx';
import style from './play-tab.module.css';
import { RecessPlaceNote } from './recess-place-note.tsx';
import type { RecessTabProps } from './recess-tab.ts';
import { FIRST_TO_JOIN, type Invitation } from './use-invitation.ts';

const ALL = 'all';

/** Picks a game, and whom to play it with. */
export function PlayTab({ invitation, firstKind, onClose }: RecessTabProps) {
  const { choice, change, isAllowed, place } = invitation;
  const { kind } = choice;
  // Starts at the category of the game with which the dialog was opened, or at all of them.
  // Picking another game later does not move the filter.
  const [shownId, setShownId] = useState<string>(categoryOf(kind)?.id ?? ALL);
  // In a one-to-one place, group games that need more than two players drop out, and a category
  // that has lost all its games goes with them.
  const categories = recessCategories
    .map((category) => ({ ...category, kinds: category.kinds.filter(isAllowed) }))
    .filter(({ kinds }) => kinds.length > 0);
  // The daily category is added after the filtering, so its chip stays whatever place is chosen.
  const chips = [{ id: ALL, title: translate('All') }].concat(
    [...categories, dailyRecessCategory].map(({ id, title }) => ({ id, title: translate(title) })),
  );
  // A category may have nothing left for the place that was chosen.
  const shown = chips.some(({ id }) => id === shownId) ? shownId : ALL;
  return (
    <div role="tabpanel" id="panel-play" aria-labelledby="tab-play" className={style.tab}>
      <div role="group" aria-label={translate('Show')} className={style.chips}>
        {chips.map(({ id, title }) => (
          <button key={id} type="button" aria-pressed={id === shown} onClick={() => setShownId(id)}>
            {title}
          </button>
        ))}
      </div>
      <fieldset className={style.catalogue}>
        <legend className={text.hidden}>{translate('Choose a game')}</legend>
        {categories
          .filter(({ id }) => shown === ALL || id === shown)
          .map((category) => (
            <CategoryTiles key={category.id} category={category}>
              {category.kinds.map((one) => (
                <Tile
                  key={one}
                  Icon={recessGameIcons[one]}
                  tone={category.id}
                  name={translate(gameName(one))}
                  about={gamePlayersText(one)}
                  aria-pressed={one === kind}
                  onClick={() => change({ kind: one })}
                />
              ))}
            </CategoryTiles>
          ))}
        {(shown === ALL || shown === dailyRecessCategory.id) && <DailyPuzzles onClose={onClose} />}
      </fieldset>
      <Picked kind={kind} isFirst={kind === firstKind} />
      {kind && isGroupGame(kind) ? (
        <>
          <GroupOptions kind={kind} options={choice.options} onChange={(options) => change({ options })} />
          <p className={text.muted}>
            {translate('Others join from the card; you start it when everyone is in.')}
          </p>
        </>
      ) : (
        <Opponent invitation={invitation} />
      )}
      {place && <RecessPlaceNote place={place} />}
    </div>
  );
}

/**
 * These tiles pick nothing for the invitation. They lead out of the dialog to the matching part of
 * the Recess page, so they have no pressed state.
 */
function DailyPuzzles({ onClose }: Pick<RecessTabProps, 'onClose'>) {
  const navigate = useNavigate();
  return (
    <CategoryTiles category={dailyRecessCategory}>
      {dailyRecessPuzzles.map(({ id, name, Icon }) => (
        <Tile
          key={id}
          Icon={Icon}
          tone="daily"
          name={translate(name)}
          about={translate('On the Recess page')}
          onClick={() => {
            onClose();
            void navigate(`/app/recess#recess-${id}`);
          }}
        />
      ))}
    </CategoryTiles>
  );
}

/** What the picked game is about. `isFirst`: the dialog was opened with it. */
function Picked({ kind, isFirst }: { kind: GameKind | null; isFirst: boolean }) {
  // Marks the description, which the effect below scrolls to.
  const ref = useRef<HTMLDivElement>(null);
  const category = categoryOf(kind);
  useEffect(() => {
    // A game that was there from the start should not make the dialog scroll as it opens. Picking
    // that same game again later does not scroll either, since `isFirst` is true once more.
    if (!kind || isFirst) return;
    // The second `?.` covers DOM implementations without `scrollIntoView`, such as jsdom in tests.
    // People who ask for reduced motion get a jump instead of a smooth scroll.
    ref.current?.scrollIntoView?.({ block: 'start', behavior: prefersReducedMotion() ? 'auto' : 'smooth' });
  }, [kind, isFirst]);
  // The `aria-live` element is rendered even while no game is picked. Screen readers announce
  // changes inside a region that is already there, so mounting it together with its text could
  // leave the first pick unannounced.
  return (
    <div ref={ref} aria-live="polite" className={classes(kind && style.picked)}>
      {kind && category && (
        <>
          <RecessIcon Icon={recessGameIcons[kind]} tone={category.id} />
          <div>
            <b>{translate(gameName(kind))}</b>
            <p>{translate(gameAbout(kind))}</p>
          </div>
        </>
      )}
    </div>
  );
}

/**
 * Has three outcomes: nothing without a place, a plain sentence where just one person can accept,
 * and otherwise a choice by name.
 */
function Opponent({ invitation: { place, isOneToOne, choice, change } }: { invitation: Invitation }) {
  const name = useId();
  if (!place) return null;
  // There is nothing to choose here, and `partOf` sends no opponent id for such a place. A
  // conversation without a known other member gets the general wording.
  if (isOneToOne) {
    return <p>{translate('With {name}', { name: place.other?.name ?? translate('the other person') })}</p>;
  }
  // The value is a membership id or `FIRST_TO_JOIN`. Choosing another place sets it back to the
  // latter, so nobody from the earlier place stays selected.
  return (
    <div className={style.opponents}>
      <RadioChoices
        legend={translate('Play with')}
        name={name}
        value={choice.opponentId}
        onChange={(opponentId) => change({ opponentId })}
        options={[
          { value: FIRST_TO_JOIN, label: translate('First to join') },
          ...place.opponents.map((person) => ({
            value: person.membershipId,
            label: <bdi>{person.name}</bdi>,
          })),
        ]}
      />
    </div>
  );
}
