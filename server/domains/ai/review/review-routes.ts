/*
 * Binds the two review addresses to their handlers: reading asks for `ticket.view`, dismissing for
 * `ticket.work`, and each handler gets the member along with the query or body.
 */
import { route } from '#server/core/routes.ts';
import { dismissReviewRule, reviewQuery } from '#shared/rules/qimo-reviews.ts';
import { dismiss } from './dismissals.ts';
import { reviewFor } from './review.ts';

export const reviewRoutes = [
  route(
    'GET',
    '/ketto-ai/review',
    { can: 'ticket.view', query: reviewQuery, apartFrom: 'generatedAt' },
    ({ member, query }) => reviewFor(member, query),
  ),
  route(
    'POST',
    '/ketto-ai/review/dismiss',
    { can: 'ticket.work', body: dismissReviewRule },
    ({ member, body }) => dismiss(member, body),
  ),
];
