import { translate } from '#web/foundation/words.ts';

/** Where people from outside read along, whoever writes there has to know. */
export const GuestReaders = ({ guests: n }: { guests: number }) => (
  <>
    <b>
      {n === 1
        ? translate('a guest from outside your company')
        : translate('{n} guests from outside your company', { n })}
    </b>{' '}
    {n === 1 ? translate('can read this|one guest') : translate('can read this')}
  </>
);
