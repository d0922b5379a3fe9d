/** The public help page by itself: nothing of the app around it is loaded. */
import '#web/foundation/look/look.css';
import '#web/foundation/look/fonts.css';
import { startPages } from '#web/foundation/start-pages.tsx';
import { PublicHelpPage } from './public-help-page.tsx';

startPages(<PublicHelpPage />);
