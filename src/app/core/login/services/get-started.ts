/** The page that explains how to get a site of one's own. */
export const GET_STARTED_URL = 'https://tavlin.example.org/get-started';
