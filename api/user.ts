/** As the local backend knows them. */
export interface User {
  email: string;
  user_id?: number | string;
}

/** The cloud's id of an account. Null while nobody is signed in. */
export type AccountId = string | null;
