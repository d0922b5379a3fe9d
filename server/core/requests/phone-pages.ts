/** The phone app brings its pages along, so browsers take them for those of another site and ask whether they may read here. */
import { cors } from 'hono/cors';

/** Where they lie on Android and on iPhones. Nothing but an app on the person's own phone can stand there. */
const ORIGINS = ['https://localhost', 'capacitor://localhost'];

export const isFromPhone = (request: Request): boolean =>
  ORIGINS.includes(request.headers.get('origin') ?? '');

/** Where somebody ends up whose phone did not open the app: it tells them to go back there. */
export const PHONE_PAGE = '/app/auth';

const DAY_SECONDS = 24 * 60 * 60;

/** They bring a token along and never a cookie. What they may do they are told once a day. */
export const letPhonesRead = cors({
  origin: ORIGINS,
  exposeHeaders: ['date', 'etag', 'x-varno-place'],
  maxAge: DAY_SECONDS,
});
