/*
 * Explains to people who write scripts and apps how to use the API, webhooks in both directions
 * and "/" commands. It sends nothing and keeps no state: apart from the language, only the
 * server's address varies, and that goes into the request samples. Samples and the table of
 * reachable requests come from the shared vocabulary. Limits, waiting times and header names,
 * however, stand in the translated texts themselves, and nothing here ties them to the server's
 * behaviour, so a change there needs a change of the text as well.
 */
import { BookOpen } from 'lucide-react';
import { Fragment, type ReactNode } from 'react';
import { API_REACH } from '#shared/vocabulary/api-reach.ts';
import {
  commandSample,
  eventSample,
  hookSample,
  listSample,
  postSample,
  signatureSample,
} from '#shared/vocabulary/api-samples.ts';
import { isHosted } from '#web/foundation/host.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Fold } from '#web/foundation/ui/fold.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './apps.module.css';

/** How scripts and apps talk with the server. */
export function ApiReference() {
  // Matters only where `isHosted()` is true; elsewhere the page's own origin is used. `origin`
  // keeps the scheme, host and port and drops the rest, so an account address that ends in a path
  // such as "/start" still gives the bare host followed by "/api/v1". The address has to be
  // absolute, as `new URL` throws on a relative one.
  const { accountUrl } = useMe().me;
  // The apps have their pages themselves, at an address that no script reaches.
  const api = `${isHosted() ? new URL(accountUrl).origin : location.origin}/api/v1`;
  // The order of the folds matters: "signed as above" under the commands points back to the
  // signature explained in the fold before. `Words` splits its text at the backticks, after
  // translation, and shows the parts at odd places as code. "`text` may use" gives an empty part,
  // "text" and " may use", so a text that begins with code works out too. A translation therefore
  // has to keep its backticks in pairs: if one is lost, code and prose change places from there
  // on. The list and post samples are built from the server's address, the other four are
  // ready-made.
  return (
    <section className={panel.panel} aria-labelledby="api-reference">
      <header className={panel.head}>
        <h2 id="api-reference" className={style.heading}>
          <BookOpen />
          {translate('How the API and webhooks work')}
        </h2>
      </header>
      <div className={style.reference}>
        <Fold title={translate('Using the API with a key')}>
          <Words>
            {translate(
              'Every request carries the header `Authorization: Bearer` and the key. Bodies are JSON in both directions.',
            )}
          </Words>
          <Words>
            {translate(
              'An error is the HTTP status with `{"error": {"code", "message"}}`. A key may send 300 requests a minute.',
            )}
          </Words>
          <Sample code={listSample(api)} />
          <Words>
            {translate(
              'Whatever makes something carries a `clientKey` of 8 to 64 letters, digits, “_” or “-”: sent again with the same one, it counts once.',
            )}
          </Words>
          <Sample code={postSample(api)} />
          <Reach />
        </Fold>
        <Fold title={translate('Incoming webhooks')}>
          <Words>
            {translate(
              'POST to the webhook’s address. It needs no key or header: the address is the secret. The message shows the app’s name.',
            )}
          </Words>
          <Sample code={hookSample} />
          <Words>
            {translate(
              '`text` may use `*bold*`, `_italic_`, code between backticks, and links. With `threadId`, the id of a message, it answers in that message’s thread; each answer brings the `id` of the new message. At most 60 messages a minute.',
            )}
          </Words>
        </Fold>
        <Fold title={translate('Outgoing webhooks and checking the signature')}>
          <Words>{translate('Each event is a POST to the app’s address:')}</Words>
          <Sample code={eventSample} />
          <Words>
            {translate(
              '`message.created` brings `data.message`; one that was sent to a channel’s email address has the `kind` “email” and `email` with `from`, `fromName` and `subject`. `ticket.created` and `ticket.updated` bring `data.ticket`, `data.change` and `data.by`, `approval.decided` brings `data.approval`.',
            )}
          </Words>
          <Words>
            {translate(
              'Answer with any 2xx status within 10 seconds. Otherwise Halvo Varno tries again after 1, 5, 30, 120 and 480 minutes, and then gives up. The header `X-Halvo-Delivery` is the event’s `id`, the same on every try.',
            )}
          </Words>
          <Words>
            {translate(
              'The header `X-Halvo-Signature` is `t=…,v1=…`: the time of signing in seconds, and the HMAC-SHA256 of that time, a dot and the raw body, keyed with the app’s signing secret. Refuse requests whose time is more than five minutes away from yours.',
            )}
          </Words>
          <Sample code={signatureSample} />
        </Fold>
        <Fold title={translate('“/” commands')}>
          <Words>
            {translate('When someone types the command, its address gets a POST, signed as above:')}
          </Words>
          <Sample code={commandSample} />
          <Words>
            {translate(
              'Answer within 5 seconds: `{"text": "…", "visibility": "channel"}` posts in the conversation as the app, `"visibility": "me"` answers only the person who typed it. Slack’s `response_type` with `in_channel` or `ephemeral` works too.',
            )}
          </Words>
          <Words>
            {translate(
              'If you need longer, answer with nothing and POST the same to `responseUrl` within 30 minutes.',
            )}
          </Words>
        </Fold>
      </div>
    </section>
  );
}

/**
 * Draws one row for each entry of `API_REACH`, with its requests together in one cell. Only the
 * entry's name is translated; requests and bodies are shown as they stand, and left to right even
 * where the page runs the other way. Names serve as React keys for the rows and requests as keys
 * within a row, so a name must not occur twice in the list, nor a request twice in one entry.
 */
function Reach() {
  return (
    <table className={style.reach}>
      <caption className={text.hidden}>{translate('What an API key can reach')}</caption>
      <thead>
        <tr>
          <th scope="col">{translate('What')}</th>
          <th scope="col">{translate('Requests')}</th>
        </tr>
      </thead>
      <tbody>
        {API_REACH.map(({ name, requests }) => (
          <tr key={name}>
            <th scope="row">{translate(name)}</th>
            <td dir="ltr">
              {requests.map(({ request, body }) => (
                <code key={request}>
                  {request} {body && <small>{body}</small>}
                </code>
              ))}
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/**
 * `pre` keeps the line breaks and indents of the sample. `dir` holds it left to right on a
 * right-to-left page, where brackets and punctuation would otherwise end up in the wrong places.
 */
const Sample = ({ code }: { code: string }) => (
  // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls sideways, also by keyboard
  <pre dir="ltr" tabIndex={0}>
    <code>{code}</code>
  </pre>
);

/** What stands between backticks is code. */
const Words = ({ children }: { children: string }): ReactNode => (
  <p>
    {children.split('`').map((part, place) => (
      // oxlint-disable-next-line react/no-array-index-key -- the parts of one text never move
      <Fragment key={place}>{place % 2 ? <code dir="ltr">{part}</code> : part}</Fragment>
    ))}
  </p>
);
