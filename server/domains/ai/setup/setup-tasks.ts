/** A set-up is written in two halves, so that there is something to look at while the longer texts come. */
import { engineTask } from '#server/domains/qimo/public/engine-task.ts';
import {
  type SetupEngineInput,
  type SetupEngineReply,
  type SetupRepliesEngineReply,
  setupEngineInputRule,
  setupEngineReplyRule,
  setupRepliesEngineReplyRule,
} from '#shared/rules/qimo-setup.ts';
import { sampleReplies, sampleSetup } from './samples.ts';

/**
 * Both tasks get the same record, so its explanation is shared. The quoted words are field names
 * of what recordFor in setups.ts builds; a field renamed there has to be renamed here too, or the
 * engine reads about something it does not get.
 */
const RECORD = `"about" is what somebody says of their business and of how their shared e-mail inbox should work, "industry" the kind of
business, "profile" what they told earlier. "has" are the names of what they have already: suggest nothing of the same name.
"earlier" are the names of what you suggested before; keep what is good, and change what "instruction" says. "leftOut" they do not
want. Write in the language of "about".`;

/**
 * The first half. Its reply is stored before setupRepliesTask is asked, so somebody can already
 * look at categories and rules. The limits in the text are requests to the engine; setups.ts still
 * removes nameless items and empty conditions from what comes back, and turns a missing priority
 * or status into null.
 */
export const setupTask = engineTask<SetupEngineInput, SetupEngineReply>({
  name: 'setup',
  instructions: `You set up a shared inbox for a small team. ${RECORD}
Suggest ticket categories and sorting rules: few and clear ones, at most ten of each. A rule has 1 to 5 conditions that all must
hold: "field" is from, subject, body, subject_or_body or mailbox; "op" is contains, ends_with (the end of an address), has_any_word
("value" is a list with commas) or is; for a mailbox "value" is its name. It can file an e-mail under a "category", give it a
"priority" (low, normal, high, urgent), let Halvo Qimo file it ("askKettoAi"), or put it away: "status" done or spam, only for what
surely needs no answer. "runsOn" is new_ticket or every_customer_email. "why" is one short sentence for the person.
"questions" are up to three whose answers would make this fit better. "profile" describes their business from their words alone,
or is null. "forYou" are steps in the product that only they can do. "notPossible" is what they asked for and an inbox cannot do.
Answer with {"title", "summary", "questions": [], "profile": {"businessName", "whatWeDo", "customers", "goals", "strengths",
"challenges", "teamSize": null, "region"}, "categories": [{"name", "color": "plum|blue|green|amber|red|teal|grey", "why"}],
"rules": [{"name", "conditions": [{"field", "op", "value"}], "category", "priority", "askKettoAi", "status", "runsOn", "why"}],
"forYou": [], "notPossible": [{"asked", "answer"}]}.`,
  input: setupEngineInputRule,
  reply: setupEngineReplyRule,
  sample: sampleSetup,
});

/**
 * The second half, with the same input rule as the first. By the time it is asked the first half
 * has been stored, so "earlier" then holds the names of the categories and rules just written. The
 * values for “not asked for” matter: if sharing, signature, hours and acknowledgement are all
 * empty, setups.ts suggests no "varno" at all. The name is also the key under which setup-roads.ts
 * lists this task, as 'setup' is for the first.
 */
export const setupRepliesTask = engineTask<SetupEngineInput, SetupRepliesEngineReply>({
  name: 'setup replies',
  instructions: `You write the texts of a shared inbox for a small team. ${RECORD}
Write up to eight saved replies to what their customers ask again and again: a greeting is not needed, and neither is a signature.
Invent no price, date or promise; leave a gap in [brackets] where one is missing. "varno" is what is set where nothing is set yet:
"shareEvenly" only if they want new tickets shared, "signature" only if they say how they sign off, "hours" only if they say when
they work ("days" 0 to 6, Sunday is 0), "acknowledgement" a short reply that goes to each new customer at once, and another for
outside of their hours. What they did not ask for is "", null or false. "why" is one short sentence for the person.
Answer with {"savedReplies": [{"name", "text", "why"}], "varno": {"why", "shareEvenly", "signature", "hours": {"days": [], "start":
"09:00", "end": "17:00"}, "acknowledgement", "acknowledgementOutOfHours"}}.`,
  input: setupEngineInputRule,
  reply: setupRepliesEngineReplyRule,
  sample: sampleReplies,
});
