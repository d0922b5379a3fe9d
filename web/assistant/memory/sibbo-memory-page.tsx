/*
 * Puts the memory page together, depending on whether the assistant's agent is switched on. The
 * status query decides between an error, a skeleton, a notice and the sections; each section then
 * loads its own data, so none of them asks the server before the agent is known to be on.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import panel from '#web/foundation/look/panel.module.css';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { translate } from '#web/foundation/words.ts';
import { sibboStatusQuery } from '../queries.ts';
import { ClientMemoriesSection } from './client-memories-section.tsx';
import { MemoryCalendarsSection } from './memory-calendars-section.tsx';
import { MyMemoriesSection } from './my-memories-section.tsx';
import { SibboChatsSection } from './sibbo-chats-section.tsx';
import { SpelledNamesSection } from './spelled-names-section.tsx';

/** What Sibbo remembers, for whoever wants to see, change or forget it. */
export function SibboMemoryPage() {
  // While status is undefined, neither the notice nor the sections show: the notice needs agent to
  // be exactly false.
  const { data: status, error } = useQuery(sibboStatusQuery);
  return (
    <>
      <PageHead
        title={translate('Sibbo’s memory')}
        lead={translate('What Sibbo remembers to help you. Change it or make Sibbo forget it at any time.')}
      />
      <div className={panel.column}>
        {!status && (error ? <ErrorNotice error={error} /> : <SkeletonRows />)}
        {status?.agent === false && (
          <Notice kind="info">{translate('Sibbo’s memory is not switched on here yet.')}</Notice>
        )}
        {status?.agent && <Memory />}
      </div>
    </>
  );
}

/**
 * Only the chosen tab's sections are mounted, so switching drops their local state, such as
 * submitted search words; row edits are kept in a store and come back. The chats section stands
 * outside the tabs and stays mounted under both.
 */
function Memory() {
  const [tab, setTab] = useState<'clients' | 'you'>('you');
  return (
    <>
      <Tabs
        label={translate('Sibbo’s memory')}
        tabs={[
          { value: 'clients', label: translate('About clients') },
          { value: 'you', label: translate('About you') },
        ]}
        value={tab}
        onChange={setTab}
      />
      <div role="tabpanel" id={`panel-${tab}`} aria-labelledby={`tab-${tab}`} className={panel.column}>
        {tab === 'clients' ? (
          <ClientMemoriesSection />
        ) : (
          <>
            <MyMemoriesSection />
            <SpelledNamesSection />
            <MemoryCalendarsSection />
          </>
        )}
      </div>
      <SibboChatsSection />
    </>
  );
}
