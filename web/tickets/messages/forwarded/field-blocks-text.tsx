import { ContactText } from '#web/foundation/contact/contact-text.tsx';
import body from '../message-body.module.css';
import { splitFieldBlocks } from './field-blocks.ts';
import style from './forwarded.module.css';

/** No form sends more; such lists would only be slow. */
const LONGEST_FORM = 20_000;

/** A text whose lines of a label and a value stand as a list. */
export function FieldBlocksText({ text }: { text: string }) {
  const blocks = text.length > LONGEST_FORM ? [{ kind: 'text' as const, text }] : splitFieldBlocks(text);
  return blocks.map((block, place) =>
    block.kind === 'text' ? (
      // oxlint-disable-next-line react/no-array-index-key -- they have nothing but their places
      <p key={place} dir="auto" className={body.text}>
        <ContactText text={block.text} />
      </p>
    ) : (
      // oxlint-disable-next-line react/no-array-index-key
      <dl key={place} className={style.fields}>
        {block.fields.map(({ label, value }, row) => (
          // oxlint-disable-next-line react/no-array-index-key -- forms may have two of a name
          <div key={row}>
            <dt dir="auto">{label}</dt>
            <dd dir="auto">
              <ContactText text={value} />
            </dd>
          </div>
        ))}
      </dl>
    ),
  );
}
