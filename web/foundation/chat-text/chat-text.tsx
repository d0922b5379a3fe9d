/*
 * Turns the text of a chat message into React elements. The text is parsed into blocks, each block
 * draws its inline parts, and the innermost plain text goes through one function, `drawPlain`,
 * which is handed down through all levels. That function looks for contacts first, if their
 * buttons are on, and then for mentions in what is left. Code and links never reach it, so names
 * and numbers in them stay as written.
 */
import { Fragment, memo, type ReactNode } from 'react';
import { findContactParts } from '#shared/texts/find-contact-parts.ts';
import type { Inline } from '#shared/texts/inline.ts';
import { type Block, parseChatText, type Table } from '#shared/texts/parse-chat-text.ts';
import { useContactButtons } from '../contact/choices.ts';
import { ContactPart } from '../contact/contact-text.tsx';
import { numbersInOrder } from '../contact/numbers-in-order.tsx';
import { inBlocks } from '../long-text/in-blocks.tsx';
import look from '../look/text.module.css';
import { translate } from '../words.ts';
import style from './chat-text.module.css';

type ChatTextProps = {
  text: string;
  /** The people whom the message names. */
  mentions: readonly { name: string }[];
};

/** Lists of messages render often; a text is read again only when it changed. */
export const ChatText = memo(function ChatText({ text, mentions }: ChatTextProps) {
  // A change of this setting draws the message again even though `memo` sees the same props.
  const hasButtons = useContactButtons();
  // "@Ben Marlow" is more than "@Ben".
  const names = mentions.map(({ name }) => name).toSorted((a, b) => b.length - a.length);
  // Contacts are split off before mentions are sought, so the "@" within a recognised mail address
  // cannot begin a mention. With the buttons off, the whole block is searched for mentions.
  const drawPlain: DrawPlain = (text) =>
    inBlocks(text, (block) =>
      hasButtons
        ? each(findContactParts(block), (part) =>
            part.type === 'text' ? drawMentions(part.v, names) : <ContactPart part={part} />,
          )
        : drawMentions(block, names),
    );
  return (
    <div className={style.text}>
      {each(parseChatText(text), (block) => (
        <ChatBlock block={block} drawPlain={drawPlain} />
      ))}
    </div>
  );
});

/** Draws a text without markup. */
type DrawPlain = (text: string) => ReactNode;

/**
 * Parts of a text have nothing but their places to tell them apart. Most texts are one part, which goes without: dozens of
 * them are drawn whenever somebody opens a conversation.
 */
function each<Part>(parts: readonly Part[], draw: (part: Part, place: number) => ReactNode): ReactNode {
  // An empty list falls through to `map` and draws nothing. A single part is returned bare,
  // without a Fragment or key. `place` is passed on to `draw`, and the table uses it as the column
  // number.
  const [first] = parts;
  if (first !== undefined && parts.length === 1) return draw(first, 0);
  // oxlint-disable-next-line react/no-array-index-key
  return parts.map((part, place) => <Fragment key={place}>{draw(part, place)}</Fragment>);
}

function ChatBlock({ block, drawPlain }: { block: Block; drawPlain: DrawPlain }) {
  const inline = (parts: readonly Inline[]) => drawInline(parts, drawPlain);
  switch (block.type) {
    case 'p':
      // With `dir="auto"` the browser chooses the direction from the text of each block, so an
      // Arabic paragraph and an English one can stand in the same message.
      return <p dir="auto">{inline(block.c)}</p>;
    case 'quote':
      return <blockquote dir="auto">{inline(block.c)}</blockquote>;
    case 'pre':
      // The lines are returned as they are, not passed to `drawPlain`, so code gets no mentions or
      // call links.
      return <pre dir="auto">{inBlocks(block.v, (lines) => lines)}</pre>;
    case 'ul':
      return (
        <ul dir="auto">
          {each(block.items, (item) => (
            <li>{inline(item)}</li>
          ))}
        </ul>
      );
    case 'ol':
      return (
        <ol dir="auto" start={block.start}>
          {each(block.items, (item) => (
            <li>{inline(item)}</li>
          ))}
        </ol>
      );
    case 'table':
      return <ChatTable table={block} drawPlain={drawPlain} />;
  }
}

/**
 * A row shorter than the head is filled up with one empty cell: 3 headings and 1 cell give a
 * `colSpan` of 2. A row as long as the head gets none.
 */
function ChatTable({ table, drawPlain }: { table: Table; drawPlain: DrawPlain }) {
  // A column without an alignment gets `undefined`, which leaves the style unset.
  const aligned = (column: number) => ({ textAlign: table.align[column] ?? undefined });
  return (
    <section
      dir="auto"
      className={style.table}
      aria-label={translate('Table')}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the arrow keys scroll it
      tabIndex={0}
    >
      <table>
        <thead>
          <tr>
            {each(table.head, (cell, column) => (
              <th scope="col" style={aligned(column)}>
                {drawInline(cell, drawPlain)}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {each(table.rows, (row) => (
            <tr>
              {each(row, (cell, column) => (
                <td style={aligned(column)}>{drawInline(cell, drawPlain)}</td>
              ))}
              {row.length < table.head.length && (
                // oxlint-disable-next-line jsx-a11y/control-has-associated-label -- nothing was written there
                <td colSpan={table.head.length - row.length} />
              )}
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
}

/**
 * Keyed by the part types that hold further parts. A new type of that kind needs an entry here, or
 * `drawInline` finds no element for it.
 */
const EMPHASIS = { b: 'strong', i: 'em', s: 's' } as const;

function drawInline(parts: readonly Inline[], drawPlain: DrawPlain): ReactNode {
  return each(parts, (part) => {
    if (part.type === 'text') return drawPlain(part.v);
    if (part.type === 'code') return <code>{inBlocks(part.v, (code) => code)}</code>;
    if (part.type === 'link')
      return (
        <a dir="ltr" className={look.link} href={part.href} target="_blank" rel="noopener noreferrer">
          {part.href}
        </a>
      );
    // The capital letter matters: JSX reads a lower-case tag as the name of an HTML element, not
    // as this variable.
    const Tag = EMPHASIS[part.type];
    // Calls itself for the parts inside, so bold within italic works at any depth, and the text at
    // the bottom still goes through `drawPlain`.
    return <Tag>{drawInline(part.c, drawPlain)}</Tag>;
  });
}

/** `names` begins with the longest. */
function drawMentions(text: string, names: readonly string[]): ReactNode {
  const drawn: ReactNode[] = [];
  let from = 0;
  // After a match the search goes on behind the name, otherwise one place after the "@". Either
  // way it moves forward, so the loop ends.
  for (let at = text.indexOf('@'); at !== -1; at = text.indexOf('@', Math.max(from, at + 1))) {
    // The first match wins, which is the longest only because `names` is sorted so. An empty name
    // would match at every "@".
    const name = names.find((name) => name !== '' && text.startsWith(name, at + 1));
    // `from` stays where it is, so an "@" that names nobody is drawn with the plain text around
    // it.
    if (!name) continue;
    drawn.push(
      numbersInOrder(text.slice(from, at)),
      <span key={at} dir="auto" className={style.mention}>
        @{name}
      </span>,
    );
    from = at + 1 + name.length;
  }
  const rest = numbersInOrder(text.slice(from));
  return drawn.length > 0 ? [...drawn, rest] : rest;
}
