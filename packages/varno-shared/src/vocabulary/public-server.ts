/** The product's own server, to which apps talk that bring their pages along. `VITE_SERVER_URL` names another one. */
export const PUBLIC_SERVER = 'https://varno.halvo.example';
