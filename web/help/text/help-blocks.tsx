/*
 * Turns parsed help blocks into React elements. `HelpBlocks` passes each block to `Block`, which
 * picks the element by kind and leaves the text inside of it to `InlineParts`. The `open` callback
 * travels all the way down, because only a link to a help article uses it; other links open a new
 * tab.
 */
import type { ReactNode } from 'react';
import type { HelpShot } from '#shared/records/help.ts';
import text from '#web/foundation/look/text.module.css';
import { ShotCard } from '../material/shot-card.tsx';
import style from './help-text.module.css';
import { articleSlugOf, type HelpBlock, type InlinePart } from './help-text.ts';

/** Opens a help article in place. */
type Opens = { open: (slug: string) => void };

/**
 * One shared array, so the default is the same reference on every render.
 */
const NO_SHOTS: readonly HelpShot[] = [];

/** Help text, with those of the pictures that it names. */
export function HelpBlocks({
  blocks,
  shots = NO_SHOTS,
  open,
}: Opens & { blocks: readonly HelpBlock[]; shots?: readonly HelpShot[] }) {
  return (
    <div className={style.text} dir="auto">
      {blocks.map((block, place) => (
        // oxlint-disable-next-line react/no-array-index-key -- parsed from one text, which never changes in part
        <Block key={place} {...{ block, shots, open }} />
      ))}
    </div>
  );
}

function Block({ block, shots, open }: Opens & { block: HelpBlock; shots: readonly HelpShot[] }): ReactNode {
  switch (block.kind) {
    case 'code':
      return (
        <pre>
          <code>{block.text}</code>
        </pre>
      );
    case 'shot': {
      // A block carries only the id of its picture. If `shots` has none with that id, the block
      // renders nothing and the text around it stays.
      const shot = shots.find(({ id }) => id === block.id);
      return shot && <ShotCard shot={shot} />;
    }
    case 'heading': {
      // The page and the article have headings of their own above these.
      const Heading = block.level === 2 ? 'h3' : 'h4';
      return (
        <Heading>
          <InlineParts parts={block.text} open={open} />
        </Heading>
      );
    }
    case 'list': {
      const List = block.ordered ? 'ol' : 'ul';
      return (
        <List>
          {block.items.map((item, place) => (
            // oxlint-disable-next-line react/no-array-index-key -- as above
            <li key={place}>
              <InlineParts parts={item} open={open} />
            </li>
          ))}
        </List>
      );
    }
    // The two differ only in their class. A note without words still gives an empty `<p>`.
    case 'note':
    case 'paragraph':
      return (
        <p className={block.kind === 'note' ? style.note : undefined}>
          <InlineParts parts={block.text} open={open} />
        </p>
      );
    // A kind added to `HelpBlock` without a case here fails the type check on this line.
    default:
      return block satisfies never;
  }
}

export function InlineParts({ parts, open }: Opens & { parts: readonly InlinePart[] }) {
  // oxlint-disable-next-line react/no-array-index-key -- as above
  return parts.map((part, place) => <Inline key={place} part={part} open={open} />);
}

function Inline({ part, open }: Opens & { part: InlinePart }): ReactNode {
  if (part.kind !== 'link') {
    if (part.kind === 'text') return part.text;
    return part.kind === 'bold' ? <strong>{part.text}</strong> : <code>{part.text}</code>;
  }
  // For `/app/help/a/b` the slug is `b`. Without a slug the link is treated like one to the web.
  const slug = part.internal ? articleSlugOf(part.href) : undefined;
  if (!slug) {
    return (
      <a className={text.link} href={part.href} target="_blank" rel="noopener noreferrer">
        {part.text}
      </a>
    );
  }
  return (
    <a
      className={text.link}
      href={part.href}
      onClick={(event) => {
        // The `href` is a real path, so without this the browser would leave the page instead of
        // opening the article in place.
        event.preventDefault();
        open(slug);
      }}
    >
      {part.text}
    </a>
  );
}
