/** The ways to call or text a phone number. Numbers come as `tel:` addresses. */
import { inEnglish } from '#shared/words.ts';

export type ContactKind = 'call' | 'text';

/** The number alone: an extension is dialled later. */
export const telNumber = (tel: string): string => tel.replace(/^tel:/, '').replace(/,.*/s, '');

/** `outside`: it opens in another tab or app. */
export type PhoneAction = { id: 'phone' | 'sms' | 'whatsapp'; href: string; outside: boolean };

/** What every device can do. */
export function phoneActions(kind: ContactKind, tel: string): PhoneAction[] {
  const number = telNumber(tel);
  return [
    kind === 'call'
      ? { id: 'phone', href: tel, outside: false }
      : { id: 'sms', href: `sms:${number}`, outside: false },
    { id: 'whatsapp', href: `https://wa.me/${number.replace('+', '')}`, outside: true },
  ];
}

type CallingApp = {
  id: string;
  name: string;
  /** The beginnings of the addresses that it opens. */
  schemes: readonly string[];
  /** The addresses that call or text a number, the best one first. */
  call: (number: string) => string[];
  text?: (number: string) => string[];
};

const encoded = encodeURIComponent;

/** Business phone apps that open addresses of their own. */
export const CALLING_APPS: readonly CallingApp[] = [
  {
    id: 'telus',
    name: inEnglish('TELUS Business Connect'),
    schemes: ['rctelus'],
    call: (number) => [`rctelus://r/call?number=${encoded(number)}`],
    text: (number) => [`rctelus://r/sms?type=new&number=${encoded(number)}`],
  },
  {
    id: 'ringcentral',
    name: inEnglish('RingCentral'),
    schemes: ['rcmobile', 'rcapp'],
    call: (number) => [
      `rcmobile://call?number=${encoded(number)}`,
      `rcapp://r/call?number=${encoded(number)}`,
    ],
    text: (number) => [
      `rcmobile://sms?number=${encoded(number)}`,
      `rcapp://r/sms?type=new&number=${encoded(number)}`,
    ],
  },
  {
    id: 'quo',
    name: inEnglish('Quo (OpenPhone)'),
    schemes: ['openphone'],
    call: (number) => [`openphone://dial?number=${encoded(number)}&action=call`],
    text: (number) => [`openphone://message?number=${encoded(number)}`],
  },
  {
    id: 'zoom',
    name: inEnglish('Zoom'),
    schemes: ['zoomphonecall', 'zoomphonesms'],
    call: (number) => [`zoomphonecall://${number}`],
    text: (number) => [`zoomphonesms://${number}`],
  },
  {
    id: 'dialpad',
    name: inEnglish('Dialpad'),
    schemes: ['dialpad'],
    call: (number) => [`dialpad://${number}`],
  },
  {
    id: 'teams',
    name: inEnglish('Microsoft Teams'),
    schemes: ['msteams'],
    call: (number) => [`msteams:/l/call/0/0?users=4:${encoded(number)}`],
  },
];

export const callingApps = (kind: ContactKind): CallingApp[] => CALLING_APPS.filter((app) => app[kind]);

/** What to open in turn until the phone accepts one; the last ones open the app without the number. */
export function appLaunchAddresses(kind: ContactKind, appId: string, tel: string): string[] {
  const app = CALLING_APPS.find(({ id }) => id === appId);
  const addresses = app?.[kind]?.(telNumber(tel));
  return app && addresses ? [...addresses, ...app.schemes.map((scheme) => `${scheme}://`)] : [];
}
