import type { Poll, PollOption } from '#shared/records/polls.ts';

/** What the person votes for once they have pressed an answer: its own press takes a vote back. */
export function chosenAfter({ options, multiple }: Poll, { id, mine }: PollOption): number[] {
  const chosen = options.filter((option) => option.mine).map((option) => option.id);
  if (mine) return chosen.filter((one) => one !== id);
  return multiple ? [...chosen, id] : [id];
}

/** The poll as it will be once the server has the vote. */
export function withVote(poll: Poll, chosen: readonly number[], name: string): Poll {
  const options = poll.options.map((option): PollOption => {
    const mine = chosen.includes(option.id);
    if (mine === option.mine) return option;
    const place = option.voters.findLastIndex((voter) => voter.name === name);
    const others = place === -1 ? option.voters : option.voters.toSpliced(place, 1);
    return {
      ...option,
      mine,
      votes: option.votes + (mine ? 1 : -1),
      voters: poll.anonymous || !mine ? others : [...option.voters, { name }],
    };
  });
  const people = poll.people + Number(hasVoted(options)) - Number(hasVoted(poll.options));
  return { ...poll, options, people };
}

export const hasVoted = (options: readonly PollOption[]): boolean => options.some(({ mine }) => mine);

/** Of the people who voted, in percent: with several answers each, all shares together are more than a hundred. */
export const shareOf = ({ votes }: PollOption, people: number): number =>
  people === 0 ? 0 : Math.round((votes / people) * 100);
