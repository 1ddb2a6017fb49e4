/** The offline worker beside the page. Hosts tell a script by its extension. */
export const WORKER_FILE = 'sw.js';
