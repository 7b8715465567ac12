package android.net;

import java.util.Arrays;
import java.util.List;

public class LinkProperties {
    private final List<RouteInfo> routes;

    public LinkProperties(RouteInfo... routes) {
        this.routes = Arrays.asList(routes);
    }

    public List<RouteInfo> getRoutes() {
        return routes;
    }
}
