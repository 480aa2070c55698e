import { loginManager } from "#remote/signIn/loginManager";
import { environment } from "#toolkit/environment";

/**
 * Once there is a connection again, pictures come that couldn't be fetched without one, and after a sign-in those that were
 * refused before: browsers ask only for those that are new on the page. What has been fetched stays as it is.
 */
function showAnew(): void {
  const pictures = [...document.querySelectorAll<HTMLElement>(`[style*='url("http']`)].map(({ style }) => ({
    style,
    image: style.backgroundImage,
  }));
  for (const { style } of pictures) style.backgroundImage = "none";
  // Has the browser notice.
  document.body.getBoundingClientRect();
  for (const { style, image } of pictures) style.backgroundImage = image;
}

environment.deviceEvents.addEventListener("online", showAnew);
loginManager.on("signedin", showAnew);
