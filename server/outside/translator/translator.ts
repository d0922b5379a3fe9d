/**
 * Stands in for a translation server, for the tests: it speaks LibreTranslate's interface, knows a few words of some
 * languages, and sets the name of the new language before each text.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { setTimeout } from 'node:timers/promises';

export type Translator = {
  /** For `VARNO_TRANSLATION_URL`. */
  address: string;
  /** The texts that came, oldest first. */
  asked: string[];
  /** How this text reads in every other language. */
  teach: (text: string, translation: string) => void;
  /** From now on it fails, or works again. */
  fail: (fails: boolean) => void;
  stop: () => Promise<void>;
};

const WORDS: Record<string, RegExp> = {
  de: /\b(?:der|die|das|und|ist|nicht|wir|ich|noch|bitte)\b/gi,
  es: /\b(?:el|los|que|está|por|para|una|muy|gracias)\b/gi,
  fr: /\b(?:le|les|est|pas|vous|nous|une|merci|bonjour)\b/gi,
  en: /\b(?:the|and|is|not|we|you|for|thanks|still)\b/gi,
};

/** Translators need a moment; so does this one where a test wants to look at what happens meanwhile. */
export async function startTranslator(waitMs = 0): Promise<Translator> {
  const asked: string[] = [];
  const taught = new Map<string, string>();
  let fails = false;
  const server = createServer((request, response) => {
    const answer = (status: number, body: object) => {
      response.writeHead(status, { 'content-type': 'application/json' });
      response.end(JSON.stringify(body));
    };
    const translate = async () => {
      await setTimeout(waitMs);
      if (fails) return answer(500, { error: 'Out of order.' });
      if (request.url === '/languages') {
        return answer(
          200,
          ['en', 'de', 'es', 'fr', 'zh-Hans'].map((code) => ({ code, name: code })),
        );
      }
      const { q = '', target } = (await json(request)) as { q?: string; target?: string };
      asked.push(q);
      const [found = ['en', 0]] = Object.entries(WORDS)
        .map(([code, words]) => [code, q.match(words)?.length ?? 0] as const)
        .toSorted(([, one], [, other]) => other - one);
      const [language, count] = found;
      const translatedText = language === target ? q : (taught.get(q) ?? `(${target}) ${q}`);
      const detectedLanguage = { language, confidence: count > 0 ? 90 : 0 };
      return answer(200, { translatedText, detectedLanguage });
    };
    void translate();
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    asked,
    teach: (text, translation) => void taught.set(text, translation),
    fail: (from) => {
      fails = from;
    },
    stop: async () => {
      server.closeAllConnections();
      server.close();
      await once(server, 'close');
    },
  };
}
