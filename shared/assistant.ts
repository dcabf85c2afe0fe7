/** How many characters one question to the assistant may have. */
export const longestQuestion = 2000;
