import '#web/foundation/look/look.css';
import { QueryClientProvider } from '@tanstack/react-query';
import { createRoot } from 'react-dom/client';
import { BrowserRouter } from 'react-router';
import { setProduct } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { AppRoot } from './root/app-root.tsx';

setProduct('Halvo Varno', 'Varno');

const element = document.getElementById('root');
if (element) {
  createRoot(element).render(
    <QueryClientProvider client={appQueryCache}>
      <BrowserRouter>
        <AppRoot />
      </BrowserRouter>
    </QueryClientProvider>,
  );
}
