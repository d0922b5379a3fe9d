export { eventsOn, type KnownEvent } from '../sibbo/events.ts';
