/*
 * Lists the people of the visited organization, and under each, on request, the devices they are
 * signed in on. The selection props pass unchanged from the pane through the row to the device
 * list, where a press reports a device to onSelect. People come from one query, while each opened
 * row asks for its own devices. Which rows are open is known only to the rows themselves.
 */
import { AppWindow, Monitor } from 'lucide-react';
import { useId, useState } from 'react';
import type { VisitDevice, VisitPerson } from '#shared/records/support-visits.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { roleLabel } from '#web/foundation/people.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { useVisitDevices, useVisitPeople } from '../queries.ts';
import type { SelectionProps } from '../window/selection.ts';
import { joined, LetterAvatar, timeSeen, VisitPaneHead, VisitQueryView } from './pane-parts.tsx';
import { devicesText } from './pane-words.ts';
import style from './panes.module.css';

export function VisitPeoplePane(selecting: SelectionProps) {
  return (
    <>
      <VisitPaneHead title={translate('People')} />
      <VisitQueryView query={useVisitPeople(selecting.scope)}>
        {({ data }) => (
          <ul aria-label={translate('People')} className={style.list}>
            {data.map((person) => (
              <li key={person.membershipId} className={panel.panel}>
                <VisitPersonRow person={person} {...selecting} />
              </li>
            ))}
          </ul>
        )}
      </VisitQueryView>
    </>
  );
}

/**
 * Whatever remains after taking out the person is the selection props, which the row does not use
 * itself but hands on to VisitDevices.
 */
function VisitPersonRow({ person, ...selecting }: SelectionProps & { person: VisitPerson }) {
  const { firstName, role, status, joinedAt, devices } = person;
  // Each row has its own state, so several can be open at once. Closing a row does not clear a
  // device chosen in it, as the selection lives outside.
  const [isOpen, setOpen] = useState(false);
  // The element with this id stays on the page while the row is closed, so aria-controls has
  // something to point to.
  const devicesId = useId();
  return (
    <>
      <div className={style.person}>
        <LetterAvatar name={firstName} />
        <div>
          <p>
            <b dir="auto">{firstName}</b> <Badge>{roleLabel(role)}</Badge>
          </p>
          <small>{translate('{status} · joined {date}', { status, date: formatDateTime(joinedAt) })}</small>
        </div>
        <Button
          variant="ghost"
          size="sm"
          aria-expanded={isOpen}
          aria-controls={devicesId}
          onClick={() => setOpen(!isOpen)}
        >
          {devicesText(devices)}{' '}
          <span className={text.hidden}>{translate('for {name}', { name: firstName })}</span>
        </Button>
      </div>
      <div id={devicesId}>{isOpen && <VisitDevices person={person} {...selecting} />}</div>
    </>
  );
}

type VisitDevicesProps = SelectionProps & { person: VisitPerson };

function VisitDevices({
  person: { membershipId, firstName },
  scope,
  selection,
  onSelect,
}: VisitDevicesProps) {
  // This component exists only while its row is open. Devices are therefore not asked for before
  // that, and the half-minute rereading for this person stops when the row closes.
  const devices = useVisitDevices(scope, membershipId);
  return (
    <VisitQueryView query={devices}>
      {({ data }) =>
        data.length === 0 ? (
          <p className={style.none}>{translate('No signed-in devices.')}</p>
        ) : (
          <ul aria-label={translate('Devices')} className={style.devices}>
            {data.map((device) => {
              const isSelected = selection?.kind === 'device' && selection.id === device.sessionId;
              // An empty label counts as missing too, so such a device goes by "App" or "Browser".
              const label = device.label || kindText(device);
              // The label and the first name travel with the id, so whoever receives the selection
              // can name the device without looking it up. The const assertion keeps the kind as
              // the literal 'device' instead of a wider string.
              const chosen = {
                kind: 'device',
                id: device.sessionId,
                label,
                personFirstName: firstName,
              } as const;
              return (
                <li key={device.sessionId}>
                  <button
                    type="button"
                    aria-pressed={isSelected}
                    className={style.pick}
                    onClick={() => onSelect(isSelected ? null : chosen)}
                  >
                    {device.kind === 'app' ? <AppWindow /> : <Monitor />}
                    <b>
                      <bdi>{label}</bdi>
                    </b>
                    <small>
                      {joined(
                        kindText(device),
                        translate('last seen {time}', { time: timeSeen(device.lastSeenAt) }),
                      )}
                    </small>
                  </button>
                </li>
              );
            })}
          </ul>
        )
      }
    </VisitQueryView>
  );
}

/**
 * Whatever is not 'app' counts as a browser, in step with the choice of icon in the list.
 */
const kindText = ({ kind }: VisitDevice) => (kind === 'app' ? translate('App') : translate('Browser'));
