package xy.lynx.korvservice;

import java.util.ArrayList;
import java.util.List;
import java.util.Map;

public class KorvServiceCpp {
    public static native void onLoadServerDataDidFinished(String data);
    public static native void onLoadPromoBannersDidFinished(String data);
    public static native void onLoadProductsDidFinished(List<?> products);
    public static native void onPurchaseComplete(String product, String details, String extra);
    public static native void onPurchaseFail(String product, String details);
    public static native void onReceivedNotification(int id, String message, String details, boolean local);
    public static native void onClickOnNotification(int id, String message, String details, boolean local, String extra);
    public static native void onKorvAdvertisingLoaded();
    public static native void onKorvAdvertisingFinished(boolean success);
    public static native void onVitrineLoadComplete(int type, boolean success, List<?> banners);
    public static native void onVitrineViewComplete(int type);
    public static native void onVitrineNoAd(int type);
    public static native void onQuilloSupportError(String message);
    public static native void onQuilloSupportClose();
    public static native void onQuilloSupportTicketResponse(boolean answered);

    // One method for each way in which the game calls.
    static void sendAFEvent(String name, String value) { System.out.println("Java: event " + name + " " + value); }
    static void flurryEvent(String name, Map<?, ?> params) { System.out.println("Java: event " + name + " " + params); }
    static void getProductsInfo(ArrayList<?> products) { System.out.println("Java: products " + products); }
    static String getCountry() { return "US"; }
    static String getLastAuthorizedUserId() { throw new IllegalStateException(); }

    private static final List<KORVPushNotification> pushes = new ArrayList<>();  // by id
    static void addLocalPush(KORVPushNotification push) { pushes.add(push); }
    static KORVPushNotification getLocalPush(int id) { return pushes.get(id); }
    static List<KORVPushNotification> getAllLocalPushes() { return pushes; }
}
