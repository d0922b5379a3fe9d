/** A reply as its customer reads it. What it says is in English wherever the person who wrote it did not say it. */
import type { TicketMessage } from '#shared/records/messages.ts';
import {
  appendSignature,
  escapeHtml,
  type MailBody,
  replyParagraphs,
} from '#shared/vocabulary/signatures.ts';

/** How mail programs in other languages, and some that count, say "Re:". */
const ANSWERED =
  /^\s*(?:(?:re|r|res|aw|antw|antwort|sv|vs|rif|odp|ynt|回复|回覆|答复|答覆|返信|답장|회신|رد|پاسخ|trả lời)\s*(?:\[\d+\])?\s*[:：]\s*)+/iu;

/** The ticket's number keeps the conversation together where mail apps or people drop everything else that does. */
export function replySubject(subject: string, number?: number): string {
  return `Re: ${markedSubject(subject.replace(ANSWERED, ''), number)}`.trim();
}

export function markedSubject(subject: string, number?: number): string {
  const words = subject.trim();
  return number === undefined || words.includes(`[#${number}]`) ? words : `[#${number}] ${words}`;
}

type Reply = {
  text: string;
  /** The same words with their formatting, where they have any. */
  html: string | null;
  signature: MailBody;
  fileLink: TicketMessage['fileLink'];
};

export function replyBody({ text, html, signature, fileLink }: Reply): MailBody {
  const words = html ?? replyParagraphs(text);
  if (!fileLink?.url) return appendSignature(text, signature, words);
  const { url, expiresAt } = fileLink;
  const note = worksUntil(expiresAt);
  const link = `<p><a href="${escapeHtml(url)}">Download the files</a><br>${note}</p>`;
  return appendSignature(`${text}\n\nDownload the files: ${url}\n${note}`, signature, `${words}${link}`);
}

/** It does until that day is over everywhere. */
const worksUntil = (expiresAt: string) => {
  const date = new Intl.DateTimeFormat('en', { dateStyle: 'long', timeZone: 'UTC' }).format(
    new Date(expiresAt),
  );
  return `The link works until ${date}.`;
};

/** All that leaves of a protected e-mail. */
export function lockedBody(
  writer: string,
  { url, expiresAt }: { url: string; expiresAt: string },
  signature: MailBody,
): MailBody {
  const intro = `${writer} has sent you a confidential email.`;
  const note = `You need the password that ${writer} gives you another way, for example by phone. ${worksUntil(expiresAt)}`;
  const link = `<a href="${escapeHtml(url)}">Open the email</a>`;
  return appendSignature(
    `${intro}\n\nOpen the email: ${url}\n\n${note}`,
    signature,
    `${replyParagraphs(intro)}<p style="margin:0 0 1em 0">${link}</p>${replyParagraphs(note)}`,
  );
}

export type MailButton = { label: string; url: string };

const BUTTON =
  'display:inline-block;margin:0 8px 8px 0;padding:10px 18px;border-radius:8px;background:#0b57d0;color:#ffffff;text-decoration:none';

/** Where mail apps show no formatting, they are addresses. */
export function withButtons({ text, html }: MailBody, buttons: readonly MailButton[]): MailBody {
  if (buttons.length === 0) return { text, html };
  const lines = buttons.map(({ label, url }) => `${label}: ${url}`);
  const links = buttons.map(
    ({ label, url }) => `<a href="${escapeHtml(url)}" style="${BUTTON}">${escapeHtml(label)}</a>`,
  );
  return {
    text: `${text}\n\n${lines.join('\n')}`,
    html: `${html}<p style="margin:0 0 1em 0">${links.join('')}</p>`,
  };
}
